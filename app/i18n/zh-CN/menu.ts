/*
 * Chinese application menu and greetings, each typed by its own English table. Keys must match in
 * case too, as "Light" and "dark" do.
 */
import type {common as enCommon, menu as enMenu} from "../en/menu"
import type {Texts} from "../texts"

export const menu: Texts<typeof enMenu> = {
  file: {
    label: "文件",
    openFile: "打开文件...",
    openDir: "打开文件夹...",
    openRecent: "打开最近文件",
    export: {label: "导出...", pdf: "PDF", html: "HTML"},
  },
  view: {label: "视图", leftOutline: "左侧大纲", rightOutline: "右侧大纲"},
  theme: {label: "主题", Light: "明亮", dark: "暗色"},
  help: {label: "帮助", officeWeb: "官方网址", checkUpdate: "检测更新"},
}

export const common: Texts<typeof enCommon> = {hello: "你好", welcome: "欢迎使用本应用"}
