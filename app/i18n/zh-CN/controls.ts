/*
 * Chinese words for number fields and notifications, keyed as in English.
 */
import type {controls as en} from "../en/controls"
import type {Texts} from "../texts"

export const controls: Texts<typeof en> = {
  number_field: "数字输入框",
  increase: "增加",
  decrease: "减少",
  notification: "通知",
  notifications: "通知",
}
