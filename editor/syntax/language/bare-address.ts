import {Autolink, type MarkdownConfig} from "@lezer/markdown"

const [standard] = Autolink.parseInline!

/** Up to a blank, or to punctuation that no address holds, such as "，". */
const webAddress = /(?:https?:\/\/|www\.)(?:[!-~]|[^\s\p{P}｜])*/uy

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
        const from = start - cx.offset
        const address = cx.text.slice(from, webAddress.lastIndex)
        // In the text of a link it ends with that, and marks in front of the bracket are none of it.
        const {length} = cx.hasOpenLink ? /^(?:[^[\]]|\[[^\]]*\])*/.exec(address)![0] : address
        const text = cx.text.slice(0, from + length)
        return standard!.parse(Object.create(cx, {text: {value: text}}), next, start)
      },
    },
  ],
}
