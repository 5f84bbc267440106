/*
 * Chinese texts of an update's course, from the check through download and verification to
 * installing or failing. The index spreads them into "ui", so "ui.updates" is itself a text and
 * not a table.
 */
import type {updates as en} from "../en/updates"
import type {Texts} from "../texts"

/**
 * The "v" and "%" belong to the texts, so values come without them: a progress of 45 makes
 * downloading_progress read "正在下载更新… 45%". In contrast, downloading_update_0 has its zero written
 * in and takes no value. The network failure text names a place in the settings and must follow if
 * that is renamed.
 */
export const updates: Texts<typeof en> = {
  updates: "更新",
  ignore_this_version: "不再询问该版本",
  update_network_failed: "无法连接更新服务。请在“设置 → 应用”中切换为全球或中国镜像后重试。",
  automatic_updates: "自动更新",
  automatic_updates_enabled: "已开启自动更新",
  automatic_updates_disabled: "已关闭自动更新",
  unknown_size: "大小未知",
  no_release_notes_available: "暂无更新说明",
  check_for_updates: "检查更新",
  checking_for_updates: "正在检查更新…",
  download_update: "下载更新",
  later: "稍后",
  downloading_update_0: "正在下载更新… 0%",
  update_downloaded: "更新已下载",
  update_verified_quit_folivant_and_start_the_installer_now:
    "更新包校验成功。立即退出 Folivant 并启动安装程序吗？",
  install_now: "立即安装",
  install_later: "稍后安装",
  app_update_pending: "应用有可用更新",
  update_failed: "更新失败",
  up_to_date: "已是最新版本",
  starting_update: "正在开始更新",
  folivant_updates: "Folivant 更新",
  checking_for_updates_in_the_background: "正在后台检查更新…",
  preparing_update_download: "正在准备下载更新…",
  update_verified_the_installer_will_open_after_the_app_closes:
    "更新包校验成功。关闭软件后将打开安装窗口并显示安装进度。",
  opening_the_installer_the_app_will_restart_after_installation:
    "正在打开安装程序，安装完成后应用将重新启动。",
  you_are_using_the_latest_version: "当前已是最新版本",
  an_unknown_error_occurred_during_the_update: "更新过程中出现未知错误。",
  up_to_date_version: "当前已是最新版本（v{version}）",
  new_version: "发现新版本 v{version}",
  package_size: "下载大小：{size}",
  downloading_progress: "正在下载更新… {progress}%",
  version_ready: "新版本 v{version} 已就绪",
  download_package_progress: "正在下载更新包：{progress}%",
  release_notes: "更新说明",
}
