import type {StateCore, Token} from "markdown-it"

/** A token of HTML that a rule made itself: it shows whatever the options say of HTML in the text. */
export function htmlToken(state: StateCore, html: string): Token {
  const token = new state.Token("html_inline", "", 0)
  token.content = html
  token.meta = {generated: true}
  return token
}

export const isGenerated = (token: Token) => token.meta?.generated === true
