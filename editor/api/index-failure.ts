const message = "块预览索引不可用，当前显示可编辑的 Markdown 源码。"

/** Says once, above the text, that large documents show their Markdown because the block index has failed. */
export function showIndexFailure(root: HTMLElement, error: Error) {
  console.error("Markdown block preview unavailable", error)
  root.dispatchEvent(new CustomEvent("qz-editor-render-error", {detail: error}))
  if (root.querySelector(".qz-index-error")) return
  const notice = root.ownerDocument.createElement("div")
  notice.className = "qz-index-error qz-render-error"
  notice.role = "status"
  notice.textContent = message
  root.prepend(notice)
}
