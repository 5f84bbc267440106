/*
 * Times the parser on two kinds of input. A long note of ordinary Markdown is rendered by it and
 * by a plain markdown-it with plugins, and both go to one comparison with a limit. After that the
 * same parser instance gets short awkward pieces, one measurement for each.
 */
import MarkdownIt from "markdown-it"
import {full as emoji} from "markdown-it-emoji"
import mark from "markdown-it-mark"
import sub from "markdown-it-sub"
import sup from "markdown-it-sup"
import {compare, reportGrowth} from "../../testing/bench"
import {MarkdownParser} from "./parser"

const section = (index: number) => `## Section ${index}: ideas & plans

Some **bold words**, *emphasis*, ~~old text~~, ==marked== and \`code\` in a paragraph that goes on for a while, with a
[link to a page](notes/page-${index}.md "A page") and https://example.com/${index} beside it. 中文文本**加粗**也在这里。

- first item with a [[wiki link|name]]
- second item, H~2~O and x^2^ :smile:
  - [ ] a task in a nested list
  - [x] another one

> A quote over
> two lines with _more emphasis_.

| Name | Value |
|------|-------|
| one  | **1** |
| two  | \`2\`   |

\`\`\`ts
const answer = ${index} // the answer
\`\`\`

`

const note = Array.from({length: 1850}, (_, index) => section(index)).join("")

/**
 * Empty shortcuts keep the emoji plugin from also replacing signs such as ":)".
 */
const standard = new MarkdownIt({html: true, linkify: true, breaks: true})
  .use(mark)
  .use(sub)
  .use(sup)
  .use(emoji, {shortcuts: {}})

/**
 * Calling md directly leaves out the sanitising that the parser's own html method adds, so
 * tokenizing and rendering are compared alone.
 */
const {md} = new MarkdownParser()

await compare({
  name: `rendering a note of ${(note.length / 1e6).toFixed(1)} MB, against the tokenizer with its standard plugins`,
  ours: () => md.render(note),
  bare: () => standard.render(note),
  limit: 1.3,
})

/**
 * These begin constructs that may never end. If each of n openings searched the rest of the text,
 * the work would grow with n².
 */
const nasty: Record<string, string> = {
  "opening brackets": "[",
  stars: "*",
  "stars before words": " *a",
  "stars before tags": "*<b>",
  "stars before broken tags": "*<a ",
  backticks: "`",
  "backticks apart": "`a ",
  "quote marks": ">",
  "footnote openings": "[^",
  "wiki link openings": "[[a",
  "open links": "[a](b ",
  dollars: "$a ",
  "math openings": "$$a\n",
  "highlight openings": "==a ",
  "tag openings": "<a ",
  "image tags": "<div><img <a ",
  underscores: "_a ",
}

for (const [name, piece] of Object.entries(nasty)) reportGrowth(name, piece, 100_000, text => md.render(text))
