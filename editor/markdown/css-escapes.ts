/** A style's text with its escapes resolved, which may hide a name or an address: "\75rl(…)" is "url(…)". */
export const withoutEscapes = (css: string) =>
  css.replace(/\\(?:([\da-f]{1,6})\s?|([\s\S]))/gi, (_, code?: string, sign = "") =>
    code === undefined ? sign : String.fromCodePoint(Math.min(Number.parseInt(code, 16), 0x10ffff)),
  )
