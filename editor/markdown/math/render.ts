import katex from "katex"

/** Typesets TeX as HTML. Errors show in their place; the source can't make links, pictures or HTML. */
export const typesetMath = (source: string, displayMode: boolean, throwOnError = false) =>
  katex.renderToString(source, {
    displayMode,
    throwOnError,
    // The library's own can't be read on dark pages.
    errorColor: "light-dark(#cf222e, #f85149)",
    strict: throwOnError ? "ignore" : "warn",
    trust: false,
  })

export const renderMathBlock = (source: string) => `<div class="qz-math">${typesetMath(source, true)}</div>\n`
