import {fenceLanguage} from "../markdown/blocks"
import {renderMathBlock} from "../markdown/math/render"
import {isMathLanguage} from "../markdown/syntax-options"
import type {Token, Tokenizer} from "../markdown/tokens"

/** One transparent pixel. */
const placeholder =
  "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg=="

const isLocal = (address: string) =>
  /^(?:[a-z]:[\\/]|file:\/\/)/i.test(address) || !/^(?:[a-z][a-z\d+.-]*:|#|\/\/)/i.test(address)

/** Moves a local address out of an attribute, so that the page doesn't load or open it by itself. */
function markLocal(token: Token, attribute: "href" | "src", replacement: string) {
  const address = String(token.attrGet(attribute) ?? "")
  if (!isLocal(address)) return
  token.attrSet("data-qz-local-path", address)
  token.attrSet(attribute, replacement)
}

/** How a preview differs from the document: math fences are typeset, local addresses are the caller's. */
export function previewRules(md: Tokenizer) {
  const {rules} = md.renderer
  const {fence, image, qz_wiki: wikiLink} = rules
  const validateLink = md.validateLink.bind(md)

  md.validateLink = address => isLocal(address) || validateLink(address)

  rules.fence = (tokens, index, ...rest) => {
    const {content, info} = tokens[index]!
    return isMathLanguage(fenceLanguage(info)) ? renderMathBlock(content) : fence!(tokens, index, ...rest)
  }

  rules.link_open = (tokens, index, options, _environment, renderer) => {
    const token = tokens[index]!
    if (/^https?:\/\//i.test(String(token.attrGet("href")))) token.attrSet("rel", "noopener noreferrer")
    else markLocal(token, "href", "#")
    return renderer.renderToken(tokens, index, options)
  }

  rules.qz_wiki = (...token) =>
    wikiLink!(...token).replace(/ href="([^"]*)"/, ' data-qz-local-path="$1" href="#"')

  rules.image = (tokens, index, ...rest) => {
    markLocal(tokens[index]!, "src", placeholder)
    return image!(tokens, index, ...rest)
  }
}
