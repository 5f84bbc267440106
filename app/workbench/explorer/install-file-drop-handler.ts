/**
 * Listens in the capture phase for files dragged in from the desktop, claims those events and
 * hands the dropped paths to a handler. Drags that carry the application's own type, or whose
 * target takes them itself, pass untouched. Handlers run one at a time, also across several drops,
 * and a failure is reported without holding up the paths behind it.
 */
type PathHandler = (path: string) => unknown

interface FileDropOptions {
  enabled(): boolean
  /** Whether what the files are dropped on takes them itself. */
  isTaken?(target: EventTarget | null): boolean
  getPathForFile(file: File): string
  openFile: PathHandler
  /** What takes the files dropped on this element; `openFile` when it answers nothing. */
  getDropHandler?(target: EventTarget | null): PathHandler | undefined
  onError(error: unknown, nameOrPath: string): void
}

/** Takes files that are dropped from the desktop, before any other listener. Returns what removes it. */
export function installFileDropHandler(target: EventTarget, options: FileDropOptions): () => void {
  let queue = Promise.resolve()

  const isFileDrag = (event: DragEvent) => {
    const types = event.dataTransfer?.types ?? []
    if (options.isTaken?.(event.target)) return false
    return options.enabled() && types.includes("Files") && !types.includes("application/x-folivant-file")
  }

  const take = (event: DragEvent) => {
    event.preventDefault()
    event.stopImmediatePropagation()
  }

  const dragOver = (event: Event) => {
    if (!(event instanceof DragEvent) || !isFileDrag(event)) return
    // Unless dragover is cancelled, the browser sends no drop event here.
    take(event)
    event.dataTransfer!.dropEffect = "copy"
  }

  const drop = (event: Event) => {
    if (!(event instanceof DragEvent) || !isFileDrag(event)) return
    take(event)
    const handler = options.getDropHandler?.(event.target) ?? options.openFile
    // Paths are read during the event, since the browser closes the data transfer afterwards; the
    // queue may run much later. The set drops repeated paths.
    const paths = new Set<string>()
    for (const file of event.dataTransfer!.files) {
      try {
        paths.add(options.getPathForFile(file))
      } catch (error) {
        options.onError(error, file.name)
      }
    }
    queue = queue.then(async () => {
      for (const path of paths) {
        try {
          await handler(path)
        } catch (error) {
          options.onError(error, path)
        }
      }
    })
  }

  target.addEventListener("dragover", dragOver, {capture: true})
  target.addEventListener("drop", drop, {capture: true})
  return () => {
    target.removeEventListener("dragover", dragOver, {capture: true})
    target.removeEventListener("drop", drop, {capture: true})
  }
}
