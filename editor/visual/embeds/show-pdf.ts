import type {ReferenceFile} from "../../options"

/** Shows a PDF file in the browser's own reader. It takes no file addresses, and of data only a little. */
export async function showPdf(element: HTMLElement, {url, title}: ReferenceFile, signal: AbortSignal) {
  const data = await (await fetch(url!, {signal})).arrayBuffer()
  const address = URL.createObjectURL(new Blob([data], {type: "application/pdf"}))
  signal.addEventListener("abort", () => URL.revokeObjectURL(address))
  const frame = document.createElement("iframe")
  frame.className = "qz-embed-pdf"
  frame.title = title
  frame.src = `${address}#navpanes=0`
  element.replaceChildren(frame)
}
