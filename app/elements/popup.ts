import {
  computePosition,
  flip,
  offset,
  type Placement,
  type ReferenceElement,
  shift,
  size,
} from "@floating-ui/dom"
import {nextTick, onBeforeUnmount, type Ref, ref} from "vue"

/** The distance kept from the window's edges, in pixels. */
const padding = 8

/**
 * Shows a `popover="manual"` element beside another one, where it fits. What is too tall for the window gets
 * the height that there is in `--popup-height`.
 */
export async function showBeside(
  anchor: ReferenceElement,
  popup: HTMLElement,
  placement: Placement,
  gap = 4,
) {
  popup.showPopover()
  const {x, y} = await computePosition(anchor, popup, {
    strategy: "fixed",
    placement,
    middleware: [
      offset(gap),
      flip({padding}),
      shift({padding, crossAxis: true}),
      size({
        padding,
        apply: ({availableHeight}) => popup.style.setProperty("--popup-height", `${availableHeight}px`),
      }),
    ],
  })
  popup.style.left = `${x}px`
  popup.style.top = `${y}px`
}

const pointOf = ({clientX: x, clientY: y}: MouseEvent): ReferenceElement => ({
  getBoundingClientRect: () => new DOMRect(x, y, 0, 0),
})

/**
 * Opens an element at a button or at the pointer, until the user turns to something else.
 * @param element drawn only while `isOpen`, with `popover="manual"`
 */
export function usePopup(element: Readonly<Ref<HTMLElement | null | undefined>>, placement: Placement) {
  const isOpen = ref(false)
  let listening = new AbortController()
  let focusedBefore: Element | null = null

  /** @param returnsFocus to where it was; not when the user has clicked elsewhere */
  function close(returnsFocus = true) {
    if (!isOpen.value) return
    isOpen.value = false
    listening.abort()
    if (returnsFocus && focusedBefore instanceof HTMLElement) focusedBefore.focus({preventScroll: true})
  }

  async function open(at: HTMLElement | MouseEvent) {
    close()
    isOpen.value = true
    focusedBefore = document.activeElement
    await nextTick()
    const popup = element.value
    if (!popup) return

    listening = new AbortController()
    const options = {signal: listening.signal, capture: true}
    const isOutside = ({target}: Event) =>
      target instanceof Node && !popup.contains(target) && !(at instanceof HTMLElement && at.contains(target))
    addEventListener("pointerdown", event => isOutside(event) && close(false), options)
    addEventListener("focusin", event => isOutside(event) && close(false), options)
    addEventListener("wheel", event => isOutside(event) && close(false), {...options, passive: true})
    addEventListener("blur", event => event.target === window && close(false), options)
    addEventListener("resize", () => close(false), options)
    addEventListener(
      "keydown",
      event => {
        if (event.key !== "Escape") return
        event.preventDefault()
        event.stopPropagation()
        close()
      },
      options,
    )

    if (at instanceof HTMLElement) await showBeside(at, popup, placement)
    else await showBeside(pointOf(at), popup, placement, 0)
    popup.focus({preventScroll: true})
  }

  onBeforeUnmount(() => close(false))

  return {isOpen, open, close, toggle: (at: HTMLElement) => (isOpen.value ? close() : open(at))}
}
