import TurndownService from "turndown"

const {escape: standardEscape} = TurndownService.prototype

/** Escapes text so that the program's Markdown shows it as it is. */
export const markdownEscape = (text: string): string =>
  standardEscape(text.replace(/&(?=(?:#\d+|#x[\da-f]+|[a-z][a-z\d]*);)/gi, "&amp;"))
    .replace(/\\[\s\S]|[<~$^=]/g, found => (found.length > 1 ? found : `\\${found}`))
    // Begins an item as "1." does.
    .replace(/^(\d+)\)(?=\s|$)/, "$1\\)")
