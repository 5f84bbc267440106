/*
 * Chinese words for the document tabs. In "ui" the tab_ prefix keeps "tab_close" apart from the
 * "close" of the actions.
 */
import type {tabs as en} from "../en/tabs"
import type {Texts} from "../texts"

export const tabs: Texts<typeof en> = {
  tab_all_open: "所有打开的标签页",
  tab_close_tab: "关闭标签页",
  tab_temporary: "临时标签页（保持当前工作区）",
  tab_close: "关闭",
  tab_pin: "固定",
  tab_unpin: "取消固定",
  tab_copy_path: "复制文件路径",
  tab_close_others: "关闭其他",
  tab_close_left: "关闭左侧",
  tab_close_right: "关闭右侧",
  tab_close_all: "全部关闭",
}
