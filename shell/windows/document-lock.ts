import type {Session} from "../browser/connection"

/**
 * Lets the browser load no other documents than ours, in whatever window or frame. Those in "data:" addresses can
 * reach nothing of ours; the reader for PDF files and the developer tools are the browser's own.
 * @param pages address of the folder of our pages, with a slash at the end
 * @param onRefused hears where else a frame was to lead; the main frame of a page has the page's id
 */
export async function lockDocuments(
  browser: Session,
  pages: string,
  onRefused: (frameId: string, url: string) => void,
) {
  const allowed = [pages, "data:", "chrome-extension:", "devtools:"]
  browser.on("Fetch.requestPaused", ({requestId, request: {url}, frameId}) => {
    const isAllowed = allowed.some(start => url.startsWith(start))
    const answer = isAllowed
      ? browser.send("Fetch.continueRequest", {requestId})
      : browser.send("Fetch.failRequest", {requestId, errorReason: "Aborted"})
    answer.catch(() => {}) // the page is gone
    if (!isAllowed) onRefused(frameId, url)
  })
  await browser.send("Fetch.enable", {patterns: [{resourceType: "Document"}]})
}
