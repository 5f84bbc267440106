const fence = /^```/m

/** The source itself, where a whole fence was pasted into a fence. `words` are what may name its language. */
export function stripCodeFence(text: string, words: readonly string[]): string {
  const source = text.trim()
  if (!fence.test(source)) return source
  const opening = new RegExp(`^\`\`\`(?:${words.join("|")})?\\s*`, "i")
  return source.replace(opening, "").replace(/```$/, "").trim()
}
