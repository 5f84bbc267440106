import {
  type Completion,
  type CompletionContext,
  type CompletionResult,
  snippetCompletion,
} from "@codemirror/autocomplete"
import {fenceLanguage, isMathLanguage} from "../../markdown"
import type {CodeContext} from "../../syntax"

const environment = (name: string) =>
  snippetCompletion(`\\begin{${name}}\n#{1}\n\\end{${name}}`, {
    label: `\\begin{${name}}`,
    detail: `${name} environment`,
    type: "keyword",
  })

const template = (text: string, label: string, detail: string) =>
  snippetCompletion(text, {label, detail, type: "function"})

const commands =
  "alpha beta gamma delta epsilon varepsilon zeta eta theta vartheta iota kappa lambda mu nu xi pi varpi rho " +
  "varrho sigma varsigma tau upsilon phi varphi chi psi omega Gamma Delta Theta Lambda Xi Pi Sigma Upsilon Phi " +
  "Psi Omega sum prod int oint lim infty partial nabla cdot times div pm mp le leq ge geq ne neq approx sim equiv " +
  "propto to rightarrow leftarrow leftrightarrow Rightarrow Leftarrow Leftrightarrow forall exists in notin subset " +
  "subseteq supset supseteq cup cap emptyset left right big Big bigl bigr sin cos tan log ln exp max min hat bar " +
  "vec dot ddot tilde overline underline"

const options: readonly Completion[] = [
  template("\\frac{#{1}}{#{2}}", "\\frac", "fraction"),
  template("\\sqrt{#{1}}", "\\sqrt", "square root"),
  template("\\sqrt[#{1}]{#{2}}", "\\sqrt[]", "nth root"),
  template("\\text{#{1}}", "\\text", "text"),
  template("\\mathbf{#{1}}", "\\mathbf", "bold math"),
  template("\\operatorname{#{1}}", "\\operatorname", "operator name"),
  environment("aligned"),
  environment("bmatrix"),
  environment("cases"),
  ...commands.split(" ").map(name => ({label: `\\${name}`, type: "keyword"})),
]

/** The same for those who type "/", as everywhere else. */
const slashOptions = options.map(option => ({
  ...option,
  label: `/${option.label.slice(1)}`,
  displayLabel: option.label,
  apply: option.apply ?? option.label,
}))

const token = /[\\/][a-zA-Z@]+(?:\{[a-zA-Z*]*)?$/
const wholeToken = /^[\\/][a-zA-Z@]*(?:\{[a-zA-Z*]*)?$/

const endsEscaping = (text: string) => /\\*$/.exec(text)![0].length % 2 === 1
const isComment = (text: string) => /(?<!\\)(?:\\\\)*%/.test(text)

/** Completes TeX commands in formulas. */
export function latexCompletion(
  {state, pos}: CompletionContext,
  {from, to, language}: CodeContext,
): CompletionResult | null {
  if (pos < from || pos > to || !isMathLanguage(fenceLanguage(language))) return null
  const line = state.doc.lineAt(pos)
  const start = Math.max(from, line.from)
  const text = state.sliceDoc(start, pos)
  const typed = token.exec(text)
  if (!typed) return null
  const before = text.slice(0, typed.index)
  if (endsEscaping(before) || isComment(before)) return null
  return {
    from: start + typed.index,
    options: typed[0].startsWith("/") ? slashOptions : options,
    validFor: wholeToken,
  }
}
