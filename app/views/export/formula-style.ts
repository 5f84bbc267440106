/** The fonts of formulas as data, by the names of their files. */
const fonts = import.meta.glob<string>("../../../node_modules/katex/dist/fonts/*.woff2", {
  query: "?inline",
  import: "default",
})

/** The rules of formulas with their fonts, so that a page shows them wherever it is opened. */
export async function formulaStyle(): Promise<string> {
  const {default: style} = await import("katex/dist/katex.min.css?inline")
  const loaded = await Promise.all(
    Object.entries(fonts).map(
      async ([path, load]) => [/([\w-]+)\.woff2$/.exec(path)![1]!, await load()] as const,
    ),
  )
  // The sources stand last in each rule.
  return style.replace(/src:[^}]*/g, source => {
    const font = loaded.find(([name]) => source.includes(name))
    return font ? `src:url(${font[1]}) format("woff2")` : source
  })
}
