import type {MarkdownConfig} from "@lezer/markdown"
import {isStandaloneHtmlImage} from "../../markdown/html-tags"

/** Reads a line that holds one HTML picture as an HTML block of its own. */
export const StandaloneHtmlImage: MarkdownConfig = {
  parseBlock: [
    {
      name: "StandaloneHtmlImage",
      before: "HTMLBlock",
      parse(cx, line) {
        if (line.indent >= line.baseIndent + 4 || !isStandaloneHtmlImage(line.text.slice(line.pos)))
          return false
        const from = cx.lineStart + line.pos
        const to = cx.lineStart + line.text.length
        cx.nextLine()
        cx.addElement(cx.elt("HTMLBlock", from, to))
        return true
      },
    },
  ],
}
