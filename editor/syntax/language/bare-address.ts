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
        const text = cx.text.slice(0, webAddress.lastIndex)
        return standard!.parse(Object.create(cx, {text: {value: text}}), next, start)
      },
    },
  ],
}
