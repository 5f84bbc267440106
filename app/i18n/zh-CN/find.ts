/*
 * Chinese words for finding and replacing in a document. They land directly in "ui", so short keys
 * such as "next" must not recur in another table spread there.
 */
import type {find as en} from "../en/find"
import type {Texts} from "../texts"

export const find: Texts<typeof en> = {
  toggle_replace: "切换替换",
  search_this_document: "在此文档中搜索",
  search_results: "搜索结果",
  match_case: "区分大小写",
  use_regular_expression: "使用正则表达式",
  previous: "上一个",
  next: "下一个",
  replace: "替换",
  preserve_case: "保留大小写",
  replace_current_match: "替换当前匹配项",
  replace_all: "全部替换",
  invalid_regular_expression: "正则表达式无效",
  search_expression_too_slow: "此表达式耗时过长，请尝试更简单的写法。",
  invalid_regular_expression_pattern: "正则表达式模式无效",
}
