/** Whether a document theme is dark: as its stylesheet says, or else its name. */
export function isDarkDocumentTheme(theme: string, {ownerDocument: {body}}: Element): boolean {
  const probe = body.ownerDocument.createElement("div")
  probe.className = "markdown-body"
  probe.dataset.documentTheme = theme
  probe.style.cssText = "position:absolute;visibility:hidden;pointer-events:none;"
  body.append(probe)
  const scheme = getComputedStyle(probe).getPropertyValue("--qz-color-scheme").trim()
  probe.remove()
  return scheme === "dark" || (scheme !== "light" && theme.includes("dark"))
}
