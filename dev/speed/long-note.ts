/**
 * Builds Markdown notes of a wanted length from one numbered section that mixes common kinds of
 * blocks. The blank line at its end keeps the next heading apart from the table.
 */
const section = (number: number) => `## Section ${number}

A paragraph with **strong** words, *soft* ones, some \`code\`, a [link](notes/page-${number}.md) and plain text that
goes on for a while, as text in notes does, until it ends.

- one thing
- another thing
  - and a part of it
- [ ] something to do

> Quoted words, ${number} of them.

\`\`\`
code ${number}
\`\`\`

| a | b |
| - | - |
| 1 | ${number} |

`

/** A note of at least that many characters, with a bit of everything. */
export function createLongNote(length: number): string {
  const sections: string[] = []
  // Each step adds the length of the section just pushed, so the note exceeds the wanted length by
  // less than one section. A length of 0 gives an empty note.
  for (let total = 0; total < length; total += sections.at(-1)!.length)
    sections.push(section(sections.length))
  return sections.join("")
}
