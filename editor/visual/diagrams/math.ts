import {typesetMath} from "../../markdown"

const delimiters = [
  ["$$", "$$"],
  ["\\[", "\\]"],
] as const

/** The formula itself: people write its delimiters also where none are needed. */
function withoutDelimiters(text: string): string {
  const formula = text.trim()
  for (const [open, close] of delimiters)
    if (formula.length >= 4 && formula.startsWith(open) && formula.endsWith(close))
      return formula.slice(open.length, -close.length).trim()
  return formula
}

/** Typesets a display formula. Errors in the TeX show in their place. */
export function renderMath(target: HTMLElement, source: string) {
  target.innerHTML = typesetMath(withoutDelimiters(source), true)
  target.setAttribute("role", "math")
}
