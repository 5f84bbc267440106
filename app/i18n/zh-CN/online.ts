/*
 * Chinese texts for the account, usage statistics, the companion, the assistant and board, and
 * release notes.
 */
import type {online as en} from "../en/online"
import type {Texts} from "../texts"

/**
 * The statistics description promises figures, such as a summary about once per hour and 30 days
 * for failed reports, so both languages must change together. The recipient and not_cleared texts
 * end in a colon, open for a value to follow.
 */
export const online: Texts<typeof en> = {
  account: {
    title: "我的账号",
    nameless: "Folivant 用户",
    other_login: "微信账号",
    id: "用户 ID",
    points: "可用积分",
    reserved: "冻结积分",
    no_balance: "积分暂时无法获取，请稍后刷新。",
    unavailable: "暂时无法获取账号信息，请刷新重试。",
    refresh: "刷新",
    sign_out: "退出登录",
    sign_out_failed: "退出失败，请重试。",
  },
  statistics: {
    join: "帮助改进 Folivant",
    privacy: "隐私与数据",
    description:
      "默认关闭。开启后约每小时汇总设备标识哈希、版本、系统、分辨率、语言、操作次数、活跃分钟数、主题和脱敏诊断。设备标识由系统安装信息在本机单向哈希，不上传原始硬件信息，不保存来源 IP。服务器汇总默认长期保留；本机发送失败队列最多暂存30天。",
    recipient: "接收地址：",
    nobody: "当前未配置上报服务。",
    clear: "关闭使用统计并清除待发送数据",
    cleared: "上报已关闭，本机待发送记录已清除。服务器汇总默认长期保留，用于趋势统计。",
    not_cleared: "上报已关闭。删除失败，请在服务恢复后重试：",
  },
  companion: {
    conversation: "Folivant AI",
    quick_note: "随手小记",
    agenda: "今日安排",
    close: "关闭宠物面板",
  },
  shipped: {
    assistant: "AI 助手",
    assistant_description: "与你选择的模型谈论笔记，并提出修改建议",
    board: "主控板",
    board_description: "随手小记与今日任务，带提醒和桌面宠物",
  },
  release: {
    notes: "更新信息（只读）",
    no_notes: "暂无更新信息。",
    address: "最新版本下载地址",
  },
}
