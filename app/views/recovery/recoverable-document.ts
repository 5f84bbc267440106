import type {DocumentFacts, OpenDocument} from "../../services"

/** An open document, or what stands for one that a plugin holds. */
export type RecoverableDocument = {readonly facts: DocumentFacts} & Pick<
  OpenDocument,
  "id" | "versions" | "overwrite" | "discard" | "takeOver" | "save" | "draft"
>
