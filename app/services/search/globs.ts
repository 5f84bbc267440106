/** Splits a list of glob patterns at its commas, but not at those inside braces. */
export function splitTopLevelCommas(text: string): string[] {
  const patterns: string[] = []
  let depth = 0
  let start = 0
  for (let index = 0; index <= text.length; index++) {
    const character = text[index]
    if (character === "{") depth++
    else if (character === "}") depth = Math.max(0, depth - 1)
    if (index < text.length && (character !== "," || depth > 0)) continue
    patterns.push(text.slice(start, index).trim())
    start = index + 1
  }
  return patterns.filter(Boolean)
}
