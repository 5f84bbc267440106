import type {MarkdownConfig} from "@lezer/markdown"

/** Reads an empty line that opens a quote as an empty paragraph, apart from the quoted text on the next line. */
export const QzEmptyQuoteBoundary: MarkdownConfig = {
  parseBlock: [
    {
      name: "QzEmptyQuoteBoundary",
      parse(cx, line) {
        if (line.pos < line.text.length || cx.parentType().name !== "Blockquote") return false
        const at = cx.lineStart + line.pos
        cx.nextLine()
        cx.addElement(cx.elt("Paragraph", at, at))
        return true
      },
    },
  ],
}
