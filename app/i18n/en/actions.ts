/** Words on buttons of every dialog. */
export const actions = {
  cancel: "Cancel",
  save: "Save",
  close: "Close",
  retry: "Retry",
  ok: "OK",
}
