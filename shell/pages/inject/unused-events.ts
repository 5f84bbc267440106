/**
 * Handles events of a type that no handler of the page has used. The page's handlers run first, wherever
 * they are: ours is added anew while each event is on its way.
 * @param concerns whether an event matters; decided before the page sees it
 */
export function onUnused<Type extends keyof WindowEventMap>(
  type: Type,
  concerns: (event: WindowEventMap[Type]) => boolean,
  handle: (event: WindowEventMap[Type]) => void,
) {
  const handleLast = (event: WindowEventMap[Type]) => {
    if (!event.defaultPrevented) handle(event)
  }
  addEventListener(
    type,
    event => {
      removeEventListener(type, handleLast)
      if (concerns(event)) addEventListener(type, handleLast)
    },
    true,
  )
}
