// @vitest-environment jsdom
import katex from "katex"
import {expect, it} from "vitest"
import {texOf} from "./mathml"

function mathOf(tex: string): Element {
  const page = document.createElement("div")
  page.innerHTML = katex.renderToString(tex, {output: "mathml"})
  page.querySelector("annotation")!.remove()
  return page.querySelector("math")!
}

/** Rows and brackets that only hold a formula together, and what no reader sees. */
const looksOf = (math: Element) =>
  math.outerHTML
    .replace(/<\/?(?:mrow|mstyle|mpadded)\b[^>]*>/g, "")
    .replace(/ (?:stretchy|fence|[lr]space|form|accent|m..size|rowspacing|columnspacing)="[^"]*"/g, "")

it.each([
  "E=mc^2",
  String.raw`\int_0^1 x^2\,dx = \frac{1}{3}`,
  String.raw`\sum_{i=1}^n a_i \le \prod_i b_i^{(k)}`,
  String.raw`\sin x + \log_2 n + \lim_{x\to 0} f''(x)`,
  String.raw`\left(\frac{a}{b}\right)^2 - \sqrt[3]{x+1} + \sqrt{y}`,
  String.raw`\hat{x}\vec v\overline{ab}\dot z + \underbrace{a+b}_{n}`,
  String.raw`\begin{pmatrix}1&2\\3&4\end{pmatrix}\begin{aligned}a&=b\\c&=d\end{aligned}`,
  String.raw`|x| = \begin{cases}x & x>0\\-x & \text{else}\end{cases}`,
  String.raw`\binom{n}{k} \in \mathbb{R}^n, \mathbf{A}\mathrm{d}x, \mathcal{L}`,
  String.raw`50\% \{a\} \|x\|_2 \alpha \nabla \partial \infty \boxed{x}`,
])("finds the TeX of what shows: %s", tex => {
  const math = mathOf(tex)
  expect(looksOf(mathOf(texOf(math)))).toBe(looksOf(math))
})
