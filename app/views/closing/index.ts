export {default as DocumentFailureModal} from "./DocumentFailureModal.vue"
export {default as UnsavedDocumentsModal} from "./UnsavedDocumentsModal.vue"
export {
  type CloseDecision,
  type DocumentEntry,
  discardDirtyDocuments,
  hasUnsavedDocuments,
  promptUnsavedDocuments,
} from "./unsaved-documents"
