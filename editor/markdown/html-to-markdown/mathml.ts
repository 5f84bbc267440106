// Browsers copy a formula as MathML, without the TeX that it was made from.

const invisible = /[\u2061-\u2064\u200b\s]/g
/**
 * These become commands, as lim becomes \lim. Any other Latin name of several letters ends up in
 * \mathrm.
 */
const functionNames =
  /^(?:arccos|arcsin|arctan|arg|cosh?|cot|coth|csc|deg|det|dim|exp|gcd|hom|inf|ker|lg|lim|liminf|limsup|ln|log|max|min|Pr|sec|sinh?|sup|tanh?)$/
/**
 * Is tested against finished TeX, so functions already have their backslash while sums and
 * products are still characters.
 */
const withLimits =
  /^(?:[∑∏∐⋂⋃⋀⋁⨀⨁⨂]|\\(?:det|gcd|inf|lim(?:inf|sup)?|max|min|Pr|sup)|\\(?:over|under)brace\{.*\})$/s

const alphabets: Readonly<Record<string, string>> = {
  normal: "mathrm",
  bold: "mathbf",
  "bold-italic": "boldsymbol",
  "double-struck": "mathbb",
  script: "mathcal",
  fraktur: "mathfrak",
  "sans-serif": "mathsf",
  monospace: "mathtt",
}

/**
 * The key is the finished TeX of what stands above. Anything that isn't listed is set with
 * \overset instead.
 */
const signsAbove: Readonly<Record<string, string>> = {
  "^": "hat",
  ˆ: "hat",
  "~": "tilde",
  "˜": "tilde",
  ˉ: "bar",
  "¯": "bar",
  "‾": "overline",
  "⃗": "vec",
  "→": "vec",
  "˙": "dot",
  "¨": "ddot",
  "⏞": "overbrace",
}
const signsBelow: Readonly<Record<string, string>> = {"‾": "underline", _: "underline", "⏟": "underbrace"}

/**
 * The widest comes first because the first one reached is taken: 0.1667em gives "\,". Narrower,
 * negative or missing widths give nothing.
 */
const widths: [atLeast: number, space: string][] = [
  [2, "\\qquad"],
  [1, "\\quad"],
  [0.1, "\\,"],
]

/** Puts parts side by side. A command's name ends where no letter follows. */
const join = (parts: readonly string[]) =>
  parts.reduce((tex, part) => tex + (/\\[a-z]+$/i.test(tex) && /^[a-z]/i.test(part) ? " " : "") + part, "")

const inside = ({children}: Element) => join(Array.from(children, texOf))
const command = (name: string, ...contents: string[]) =>
  `\\${name}${contents.map(content => `{${content}}`).join("")}`
/**
 * A single character or a bare command needs no braces: 2 stays 2, while 12 becomes {12}. The u
 * flag lets a character outside the basic plane count as one.
 */
const group = (tex: string) => (/^(?:.|\\[a-z]+)$/iu.test(tex) ? tex : `{${tex}}`)
const escapeSigns = (text: string) =>
  text
    .replace(/[{}$%&#_]/g, "\\$&")
    .replaceAll("−", "-")
    .replaceAll("∥", "\\|")

function texOfIdentifier(element: Element, name: string) {
  // As a relation it is a sign of its own.
  if (name === "∣") return "|"
  if (functionNames.test(name)) return `\\${name}`
  const isLatin = /^[a-z\d]+$/i.test(name)
  // A single letter without a variant stays as it is. Several letters would look like a product of
  // variables, so "ab" becomes \mathrm{ab}.
  const alphabet = element.getAttribute("mathvariant") ?? (isLatin && name.length > 1 ? "normal" : "")
  return isLatin && alphabets[alphabet] ? command(alphabets[alphabet], name) : name
}

/** A row between brackets that are as high as it is. */
function texOfRow(element: Element) {
  const parts = Array.from(element.children)
  const isBracket = (part?: Element) => part?.localName === "mo" && part.getAttribute("fence") === "true"
  if (parts.length < 2 || !isBracket(parts[0])) return inside(element)
  // TeX demands a \right for each \left, and "." stands for a bracket that doesn't show. A row
  // with just an opening brace thus becomes \left\{ … \right.
  const left = texOf(parts.shift()!) || "."
  const right = (isBracket(parts.at(-1)) && texOf(parts.pop()!)) || "."
  return join([`\\left${left}`, join(parts.map(texOf)), `\\right${right}`])
}

function texOfTable(table: Element) {
  const rows = Array.from(table.children, row => Array.from(row.children, inside).join(" & "))
  // Takes the first letter of each word: "right left" gives "rl", which is read as aligned.
  // Centred or unnamed columns make a matrix, and anything else, such as "ll", an array with its
  // columns.
  const columns = (table.getAttribute("columnalign") ?? "").match(/\b[lcr]/g)?.join("") ?? ""
  const isAligned = /^(?:rl)+r?$/.test(columns)
  const [name, form] = isAligned
    ? ["aligned", ""]
    : /^c*$/.test(columns)
      ? ["matrix", ""]
      : ["array", `{${columns}}`]
  return `\\begin{${name}}${form} ${rows.join(" \\\\ ")} \\end{${name}}`
}

/** What stands above or below something: the limits of a sum, an accent, or anything else. */
function texOfSigns(base: string, below?: string, above?: string) {
  // Limits are attached as scripts: ∑ with i=1 below and n above gives ∑_{i=1}^n.
  if (withLimits.test(base))
    return base + (below ? `_${group(below)}` : "") + (above ? `^${group(above)}` : "")
  let tex = base
  if (above) tex = signsAbove[above] ? command(signsAbove[above], tex) : command("overset", above, tex)
  if (below) tex = signsBelow[below] ? command(signsBelow[below], tex) : command("underset", below, tex)
  return tex
}

/** The TeX of a MathML element. Signs stay the characters that they are. */
export function texOf(element: Element): string {
  const text = element.textContent ?? ""
  const parts = Array.from(element.children)
  // Only elements whose children have fixed roles are translated here; the others do it
  // themselves. A missing child counts as empty.
  const [first = "", second = "", third = ""] = /^m(?:su|frac|root|over|under)/.test(element.localName)
    ? parts.map(texOf)
    : []
  switch (element.localName) {
    case "mi":
      return texOfIdentifier(element, escapeSigns(text.replace(invisible, "")))
    case "mn":
    case "mo":
      return escapeSigns(text.replace(invisible, ""))
    case "mtext":
      if (text.trim()) return command("text", escapeSigns(text.replace(/\s+/g, " ")))
      return /[\u2005-\u200a]/.test(text) ? "\\," : "\\ "
    case "mspace": {
      const width = Number.parseFloat(element.getAttribute("width") ?? "")
      return widths.find(([atLeast]) => width >= atLeast)?.[1] ?? ""
    }
    case "msub":
      return `${group(first)}_${group(second)}`
    case "msup":
      // Primes are written as apostrophes, so f with two of them gives f'' rather than a
      // superscript.
      return /^′+$/.test(second) ? first + "'".repeat(second.length) : `${group(first)}^${group(second)}`
    case "msubsup":
      return `${group(first)}_${group(second)}^${group(third)}`
    case "munder":
      return texOfSigns(first, second)
    case "mover":
      return texOfSigns(first, undefined, second)
    case "munderover":
      return texOfSigns(first, second, third)
    case "mfrac":
      // A fraction without a line is the inside of a binomial; "0px" reads as 0 too.
      return Number.parseFloat(element.getAttribute("linethickness") ?? "1") === 0
        ? `{${first} \\atop ${second}}`
        : command("frac", first, second)
    case "msqrt":
      return command("sqrt", inside(element))
    case "mroot":
      // MathML names the radicand first and the index second, the reverse of TeX.
      return `\\sqrt[${second}]{${first}}`
    case "mtable":
      return texOfTable(element)
    case "menclose":
      return element.getAttribute("notation") === "box" ? command("boxed", inside(element)) : inside(element)
    case "mphantom":
      return command("phantom", inside(element))
    case "semantics":
      // The first child is the formula itself; annotations after it would otherwise be written as
      // part of it.
      return parts[0] ? texOf(parts[0]) : ""
    case "mrow":
      return texOfRow(element)
    default:
      return inside(element)
  }
}
