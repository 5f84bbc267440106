import {useEventListener} from "@vueuse/core"
import {onScopeDispose} from "vue"

/**
 * Controls ask the page's own document which element has the focus, also those that are drawn into a child window.
 * Below this, the answer is the element of the window that was used last.
 */
export function useChildFocus(child: Document) {
  let used: Document = document
  const activeElement = Object.getOwnPropertyDescriptor(Document.prototype, "activeElement")!
  Object.defineProperty(document, "activeElement", {
    configurable: true,
    get: () => activeElement.get!.call(used),
  })
  onScopeDispose(() => Reflect.deleteProperty(document, "activeElement"))
  for (const each of [document, child])
    useEventListener(
      each,
      ["focusin", "keydown", "pointerdown"],
      () => {
        used = each
      },
      {capture: true},
    )
}
