const ownControls =
  "[data-qz-editor], [data-qz-editor-ui], .markdown-source, .view-controls, button, input, textarea, select, a"

/**
 * What a click on the page around a visual document means: "native" leaves it alone, "preserve" keeps the caret,
 * "end" puts it behind the last line.
 */
export function classifyEditorBackgroundClick(
  event: MouseEvent,
  container: Element,
): "native" | "preserve" | "end" {
  if (!(event.target instanceof Element) || event.button !== 0 || event.defaultPrevented) return "native"
  if (event.target.closest(ownControls)) return "native"
  const surface = [...container.querySelectorAll<HTMLElement>("[data-qz-editor]")].find(
    ({offsetWidth, offsetHeight}) => offsetWidth && offsetHeight,
  )
  if (!surface) return "native"
  const lines = [surface.querySelector(".qz-virtual-tail"), [...surface.querySelectorAll(".cm-line")].at(-1)]
  const last = lines.find(line => line && line.getBoundingClientRect().width > 0) ?? surface
  return event.clientY >= last.getBoundingClientRect().bottom ? "end" : "preserve"
}
