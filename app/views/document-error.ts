import {errorMessage} from "../../packages/core"

/** A failure with the document that it belongs to. */
export class DocumentError extends Error {
  override readonly name = "DocumentError"

  constructor(
    readonly path: string,
    cause: unknown,
    readonly operation: "load" | "save" = "save",
  ) {
    super(errorMessage(cause), {cause})
  }
}
