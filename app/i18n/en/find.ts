/** Finding and replacing in the open document. */
export const find = {
  toggle_replace: "Toggle replace",
  search_this_document: "Search this document",
  search_results: "Search results",
  match_case: "Match case",
  use_regular_expression: "Use regular expression",
  previous: "Previous",
  next: "Next",
  replace: "Replace",
  preserve_case: "Preserve case",
  replace_current_match: "Replace current match",
  replace_all: "Replace all",
  invalid_regular_expression: "Invalid regular expression",
  search_expression_too_slow: "This expression takes too long. Try a simpler one.",
  invalid_regular_expression_pattern: "Invalid regular expression pattern",
}
