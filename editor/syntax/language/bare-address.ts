import {Autolink, type MarkdownConfig} from "@lezer/markdown"
import {endsLinkText} from "../../markdown/formatting/scan"

const [standard] = Autolink.parseInline!

/** Up to a blank, "<" with or without a backslash, or punctuation that no address holds, such as "，". */
const webAddress = /(?:https?:\/\/|www\.)(?:(?!\\?<)[!-~]|[^\s\p{P}｜])*/uy

const linkText = /(?:\\.|[^[\]\\]|\[[^\]]*\])*/y
/** As far as a link's text or address is looked at. */
const longest = 2000

/** Whether the text of a link ends further on. An address there is text with marks like any other. */
function isInLinkText(text: string, offset: number): boolean {
  linkText.lastIndex = 0
  const end = offset + linkText.exec(text.slice(offset, offset + longest))![0].length
  return endsLinkText(text, end, Math.min(text.length, end + longest))
}

/**
 * Addresses without any marks. Whoever writes Chinese sets no blank behind them: the sentence goes on where it does for
 * the renderer.
 */
export const BareAddress: MarkdownConfig = {
  parseInline: [
    {
      name: standard!.name,
      parse(cx, next, start) {
        webAddress.lastIndex = start - cx.offset
        if (!webAddress.test(cx.text)) return standard!.parse(cx, next, start)
        if (cx.hasOpenLink && isInLinkText(cx.text, start - cx.offset)) return -1
        const text = cx.text.slice(0, webAddress.lastIndex)
        return standard!.parse(Object.create(cx, {text: {value: text}}), next, start)
      },
    },
  ],
}
