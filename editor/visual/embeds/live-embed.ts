/*
 * Renders each new state of the referenced file into a place of its own behind what is shown, and
 * swaps only when it is complete. The returned function ends both the following and the link
 * handling.
 */
import type {EditorContext} from "../../context"
import {followReferences} from "../../references"
import {editorTexts} from "../../texts"
import {drawFencedDiagrams} from "../diagrams/fences"
import {type Embed, openLinksIn, renderEmbed} from "./render-embed"

/**
 * Shows another file in an element, and follows it: what was there stays until the new content is complete. Answers the
 * function that ends it.
 */
export function mountLiveEmbed(
  editor: EditorContext,
  container: HTMLElement,
  embed: Embed,
  onRendered: () => void,
): () => void {
  const stop = new AbortController()
  // Listens on the container, so it outlasts each exchange of content.
  openLinksIn(editor, container, stop.signal)
  container.textContent = editorTexts(editor.preferences.locale).embeds.loading
  const stopFollowing = followReferences(editor, async (load, signal) => {
    const content = document.createElement("div")
    content.className = "qz-embed markdown-body"
    content.dataset["documentStyleApi"] = "1"
    const place = document.createElement("div")
    place.className = "qz-unfinished-embed"
    place.append(content)
    container.append(place)
    await renderEmbed({editor, load, signal, onRendered}, content, embed)
    // An aborted pass takes away only its own place; the earlier content stays.
    if (signal.aborted) return place.remove()
    // Removes the loading text or the former content, but not a place appended after this one.
    while (place.previousSibling) place.previousSibling.remove()
    place.classList.remove("qz-unfinished-embed")
    drawFencedDiagrams(editor, content, onRendered, signal)
    onRendered()
  })
  return () => {
    stopFollowing()
    stop.abort()
  }
}
