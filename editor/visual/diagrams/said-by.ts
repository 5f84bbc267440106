import {errorMessage} from "../../../packages/core"

/** What an error says to the writer of a source: nothing, where a library has only stumbled over it. */
export const saidBy = (error: unknown) =>
  error instanceof TypeError || error instanceof RangeError || error instanceof ReferenceError
    ? ""
    : errorMessage(error)
