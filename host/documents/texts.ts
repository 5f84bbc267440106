/*
 * Holds the wording of the document dialogs by language. The English object is the model: its type
 * is taken over for the other languages, so a translation that lacks a key fails the type check.
 */
import type {Language} from "../../shell"

const english = {
  cancel: "Cancel",
  discard: "Discard changes",
  ok: "OK",
  retry: "Retry",
  save: "Save",
  saveAs: "Save As",
  tryAgain: "Try again",

  unsaved: "Unsaved changes",
  unsavedDetail: "Save your changes, explicitly discard them, or cancel.",
  saveFailed: "Save failed; changes retained",
  discardDocument: "Discard unsaved changes in this document?",

  operationFailed: "Document operation failed",
  closeDetail:
    "Resolve the failed operation before closing. Try again, discard changes and close, or cancel.",
  closeWithoutSaving: "Don't save and close",
  quitDetail: "Resolve the failed operation before quitting. Try again, discard changes and quit, or cancel.",
  quitWithoutSaving: "Don't save and quit",
}

/**
 * Without "as const" the values have the type string, so a translation is free in its wording but
 * bound to the keys.
 */
export type DocumentTexts = typeof english

/**
 * A language added to the union must get an entry here before this compiles.
 */
export const texts: Record<Language, DocumentTexts> = {
  en: english,
  "zh-CN": {
    cancel: "取消",
    discard: "放弃修改",
    ok: "好",
    retry: "重试",
    save: "保存",
    saveAs: "另存为",
    tryAgain: "重试",

    unsaved: "未保存的修改",
    unsavedDetail: "请保存修改，或明确放弃后继续。",
    saveFailed: "保存失败，修改仍保留",
    discardDocument: "放弃此文档的未保存修改？",

    operationFailed: "文档操作失败",
    closeDetail: "关闭前需要处理失败的操作。可以重试、明确不保存后关闭，或取消。",
    closeWithoutSaving: "不保存并关闭",
    quitDetail: "退出前需要处理失败的操作。可以重试、明确不保存后退出，或取消。",
    quitWithoutSaving: "不保存并退出",
  },
}
