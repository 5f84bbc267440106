import {tags} from "@lezer/highlight"
import type {MarkdownConfig} from "@lezer/markdown"

const colon = 58
/** With its last colon and what would make an address of it. */
const longestName = 50

/** Reads the short names of emoji, such as ":+1:" and ":t-rex:". The framework's own rule knows no signs in them. */
export const EmojiName: MarkdownConfig = {
  defineNodes: [{name: "Emoji", style: tags.character}],
  parseInline: [
    {
      name: "Emoji",
      parse(cx, next, start) {
        if (next !== colon) return -1
        // Not in "see:https://a.org".
        const name = /^[\w+-]+:(?!\/\/)/.exec(cx.slice(start + 1, Math.min(cx.end, start + longestName)))
        return name ? cx.addElement(cx.elt("Emoji", start, start + 1 + name[0].length)) : -1
      },
    },
  ],
}
