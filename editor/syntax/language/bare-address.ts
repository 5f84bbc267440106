import {Autolink, type MarkdownConfig} from "@lezer/markdown"
import MarkdownIt from "markdown-it"
import {endsLinkText} from "../../markdown/formatting/scan"
import {bareLinks, isMailAddress} from "../../markdown/rules/bare-links"

const [standard] = Autolink.parseInline!

const renderer = new MarkdownIt()
bareLinks(renderer)

const webAddress = /(?:https?:\/\/|ftp:\/\/|www\.)(?=\S)/iy

/** Looked for at each letter of a text: only a word's first one is worth it. */
const mailAddress = /(?<!\w)[\w.+-]{1,100}@[\w.-]+/y

const linkText = /(?:\\.|[^[\]\\]|\[[^\]]*\])*/y
/** As far as an address, or a link's text, is looked at. */
const longest = 2000

/** Whether the text of a link ends further on. An address there is text with marks like any other. */
function isInLinkText(text: string, offset: number): boolean {
  linkText.lastIndex = 0
  const end = offset + linkText.exec(text.slice(offset, offset + longest))![0].length
  return endsLinkText(text, end, Math.min(text.length, end + longest))
}

/** Addresses without any marks: they begin and end where they do for the renderer. */
export const BareAddress: MarkdownConfig = {
  parseInline: [
    {
      name: standard!.name,
      parse(cx, next, start) {
        const {text, offset} = cx
        const at = start - offset
        webAddress.lastIndex = mailAddress.lastIndex = at
        if (!webAddress.test(text)) {
          const [mail] = mailAddress.exec(text) ?? []
          return mail && !isMailAddress(mail) ? -1 : standard!.parse(cx, next, start)
        }
        if (/[a-z\d+]/i.test(text[at - 1] ?? "") || (cx.hasOpenLink && isInLinkText(text, at))) return -1
        // Asterisks at the end are marks.
        const address = renderer.linkify.matchAtStart(text.slice(at, at + longest))?.raw.replace(/\*+$/, "")
        return address ? cx.addElement(cx.elt("URL", start, start + address.length)) : -1
      },
    },
  ],
}
