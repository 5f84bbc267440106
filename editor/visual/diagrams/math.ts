import {typesetMathBlock} from "../../markdown"

/** Typesets a display formula. Errors in the TeX show in their place. */
export function renderMath(target: HTMLElement, source: string) {
  target.innerHTML = typesetMathBlock(source)
  target.setAttribute("role", "math")
}
