/** Lower case with one letter for one letter: other foldings may lengthen a text, and its offsets would be wrong. */
export function foldCase(text: string): string {
  const lower = text.toLowerCase()
  if (lower.length === text.length) return lower
  return text.replace(/./gsu, letter => {
    const folded = letter.toLowerCase()
    return folded.length === letter.length ? folded : letter
  })
}
