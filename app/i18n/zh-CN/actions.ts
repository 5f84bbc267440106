/*
 * Chinese button words; the type demands exactly the English keys.
 */
import type {actions as en} from "../en/actions"
import type {Texts} from "../texts"

export const actions: Texts<typeof en> = {
  cancel: "取消",
  save: "保存",
  close: "关闭",
  retry: "重试",
  ok: "确定",
}
