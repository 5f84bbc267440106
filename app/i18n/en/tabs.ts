/** The document tabs. */
export const tabs = {
  tab_all_open: "All open tabs",
  tab_close_tab: "Close Tab",
  tab_temporary: "Temporary tab (keeps the current workspace)",
  tab_close: "Close",
  tab_pin: "Pin",
  tab_unpin: "Unpin",
  tab_copy_path: "Copy File Path",
  tab_close_others: "Close Others",
  tab_close_left: "Close Left",
  tab_close_right: "Close Right",
  tab_close_all: "Close all",
}
