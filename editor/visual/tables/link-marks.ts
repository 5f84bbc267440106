import {keepLinksMarked} from "../../references"
import {tableExtension} from "./table-view"

/** Marks the links in tables anew once it is known where they lead. */
export const tableLinkMarks = tableExtension.of(({editor, body, signal}) =>
  keepLinksMarked(editor, body, signal),
)
