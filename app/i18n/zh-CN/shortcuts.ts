/*
 * Chinese names of the inline and block formats. Keys mix two styles, as in "block_orderedList",
 * and must be copied exactly from the English table, since lookups are by the whole key.
 */
import type {shortcuts as en} from "../en/shortcuts"
import type {Texts} from "../texts"

export const shortcuts: Texts<typeof en> = {
  inline_bold: "粗体",
  inline_italic: "斜体",
  inline_underline: "下划线",
  inline_link: "链接",
  inline_image: "图片",
  block_paragraph: "正文",
  block_blockquote: "引用",
  block_orderedList: "有序列表",
  block_bulletList: "无序列表",
  block_taskList: "任务列表",
  block_code: "代码块",
  block_table: "表格",
  block_math: "公式块",
  block_heading1: "一级标题",
  block_heading2: "二级标题",
  block_heading3: "三级标题",
  block_heading4: "四级标题",
  block_heading5: "五级标题",
  block_heading6: "六级标题",
}
