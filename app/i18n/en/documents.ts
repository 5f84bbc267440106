/** Opening, saving, closing and comparing documents. */
export const documents = {
  document_save_as: "Save As…",
  document_save_failed:
    "Save failed. Changes are retained. Retry, Save As, or cancel closing to continue editing.",
  document_failure_title: "Failed to load",
  document_failure_hint:
    "Your unsaved changes are still in memory. Try again, discard them and continue, or cancel this operation.",
  document_failure_retry: "Try again",
  document_failure_discard: "Don't save",
  document_missing: "Document missing: {path}. Its text is kept, and saving ({keys}) writes the file again.",
  document_missing_show: "Show the text",
  document_not_saved: "Not saved yet: {failure}",
  document_missing_title: "File deleted or moved",
  document_missing_detail: "Its text is kept here. Saving ({keys}) writes the file again.",
  document_read_only_title: "Document is read-only in this window",
  conflict_changed_again:
    "The file changed again. Refresh the comparison before choosing to avoid replacing unseen content.",
  conflict_refresh: "Refresh comparison",
  conflict_external_change: "The file was changed outside Folivant",
  conflict_view_diff: "Compare versions",
  conflict_overwrite: "Overwrite disk (keep my version)",
  conflict_adopt_disk: "Use disk version",
  conflict_modal_title: "Conflict comparison",
  conflict_panes_hint: "Left: latest content on disk · Right: my unsaved version.",
  unsaved_close_title: "Unsaved changes",
  unsaved_close_hint: "This file has unsaved changes. Save it?",
  unsaved_conflict_hint: "The file changed on disk; saving will overwrite the external version",
  unsaved_missing_hint:
    "The file was deleted or moved. Save recreates it at its original path. You can also choose Save As, Don't save, or Cancel.",
  unsaved_dont_save: "Don't save",
  unsaved_discard_unchecked: "Discard unchecked",
  unsaved_save_checked: "Save checked",
  document_read_only: "This document is being edited in another window. Read-only here.",
  document_not_utf8:
    "This file is not UTF-8 text. It is shown as far as it can be read, and can't be changed here.",
  document_take_over: "Edit here",
  plugin_document_upgrade: "Update this plugin to support safe document editing.",
  document_loading: "Loading document…",
  document_load_timeout_setting: "Text file load timeout (seconds)",
  document_load_timeout_hint:
    "Defaults to 3 seconds. Markdown and code loads time out and require a manual retry next time.",
  document_load_timeout:
    "Loading exceeded {seconds} seconds. Could not open the file. Adjust the timeout in Settings and retry.",
  document_load_blocked:
    "The previous load timed out or did not finish. Automatic loading is paused. Adjust the timeout and retry manually.",
  image_decode_error: "The image could not be decoded or the file is damaged.",
  save_unsaved_copy: "Save unsaved copy",
  discard_document_changes: "Discard document changes",
  no_content: "No content",
  select_a_file_in_the_sidebar_to_start_editing_markdown:
    "Select a file in the sidebar to start editing Markdown.",
}
