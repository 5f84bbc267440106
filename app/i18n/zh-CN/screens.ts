/*
 * Chinese texts of the screens and their parts, from start-up and welcome to the status bar and
 * document errors, with one nested table for each. The type compares only keys with the English
 * table; the names in braces are compared by the i18n test.
 */
import type {screens as en} from "../en/screens"
import type {Texts} from "../texts"

/**
 * Placeholders may stand wherever the Chinese sentence needs them: with 12 characters and 5 words,
 * status.counts reads "12 字符 / 5 词". The "$" in unchanged_lines is no placeholder of vue-i18n, so
 * t leaves it as it is and the test doesn't notice if it is lost. The 10MB in too_large is plain
 * text and doesn't follow a changed limit.
 */
export const screens: Texts<typeof en> = {
  start: {
    preparing: "正在准备你的创作空间",
    failed: "Folivant 启动失败",
    welcome_note: "欢迎使用Folivant.md",
  },
  welcome: {
    lead: "从一篇笔记开始，整理你的想法与知识。",
    folder: "初始笔记存放位置",
    choose_folder: "选择笔记目录",
    choose: "选择",
    folder_hint: "将在此创建欢迎笔记，已有文件不会被覆盖。",
    default_folder: "恢复默认",
    agreement: "我已阅读并同意{license}和{privacy}",
    license: "《许可协议》",
    privacy: "《隐私政策》",
    usage: "分享使用统计，帮助改进 Folivant",
    optional: "可选",
    exit: "退出",
    next: "下一步",
  },
  policy: {
    license: "最终用户许可协议",
    privacy: "隐私政策",
    loading: "正在加载…",
  },
  setup: {
    eyebrow: "快速配置",
    title: "让 Folivant 适合你的写作方式",
    lead: "选择最舒服的编辑方式与视觉主题，稍后仍可在设置中修改。",
    mode: "你偏爱的编辑模式",
    mode_hint: "决定打开 Markdown 时的默认工作区域。",
    wysiwyg: "所见即所得",
    wysiwyg_hint: "直接在最终排版中写作，格式自然呈现。",
    split: "源码预览",
    split_hint: "左侧编辑 Markdown，右侧同步查看渲染结果。",
    source: "源码模式",
    source_hint: "只显示 Markdown 源码编辑区。",
    theme: "选择一种主题",
    theme_hint: "三种内置主题，覆盖写作、夜间阅读与学术论文。",
    back: "上一步",
    start: "开始",
  },
  taglines: {
    "github-light": "经典浅色",
    "github-dark": "系统深色",
    "academic-paper": "学术纸张",
  },
  layout: {
    resize_left: "拖拽调整左侧宽度",
    resize_right: "拖拽调整右侧宽度",
  },
  status: {
    bar: "状态栏",
    counts: "{characters} 字符 / {words} 词",
    counts_hint: "按源文本统计；汉字按单字计词",
    saved_size: "已保存文件的大小",
  },
  explorer: {
    invalid_name: "“{name}”不能用作文件或文件夹的名称",
    missing_folder: "找不到文件夹",
    missing_folder_hint: "它所在的磁盘可能未连接，或文件夹已被移动。",
    look_again: "重新查找",
    choose_folder: "选择其他文件夹",
  },
  save_as: {
    file_is_open: "此文件已打开。请先关闭它，或选择其他名称。",
  },
  tabs: {
    theme: "主题: {name}",
    theme_store: "主题: 商店",
    theme_custom: "主题: 自定义",
  },
  document: {
    save_failed: "修改未保存",
    operation_failed: "文档操作失败",
    unknown_kind: "Folivant 无法显示此类文件。",
    open_outside: "用默认应用打开",
    too_large: "文档过大（超过 10MB），已切换到源码模式，暂不支持预览。",
  },
  comparison: {
    unchanged_lines: "$ 行未更改",
    maximise: "放大",
    restore: "还原大小",
  },
}
