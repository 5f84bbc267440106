import {dataUrl} from "../../services"

/** A rule with the fonts and pictures that it names. What can't be read keeps its address. */
async function embedFiles(rule: string, base: string | null): Promise<string> {
  const addresses = [...rule.matchAll(/url\("(?!data:|#)([^"]*)"\)/g)].map(match => match[1]!)
  for (const address of new Set(addresses)) {
    const full = new URL(address, base ?? document.baseURI).href
    const content = await fetch(full)
      .then(response => response.blob())
      .then(dataUrl)
      .catch(() => full)
    rule = rule.replaceAll(`url("${address}")`, `url("${content}")`)
  }
  return rule
}

async function textOf(sheet: CSSStyleSheet): Promise<string> {
  const rules = [...sheet.cssRules].map(async rule => {
    if (!(rule instanceof CSSImportRule)) return embedFiles(rule.cssText, sheet.href)
    const imported = rule.styleSheet ? await textOf(rule.styleSheet) : ""
    return rule.media.length ? `@media ${rule.media.mediaText} {${imported}}` : imported
  })
  return (await Promise.all(rules)).join("\n")
}

/** The stylesheet of the window's theme, where it is a plugin's, with all that it needs. */
export async function themeStyle(): Promise<string> {
  const sheet = document.querySelector<HTMLLinkElement>("link[data-folivant-theme-plugin]")?.sheet
  return sheet ? textOf(sheet) : ""
}
