import {shellChannels, waitingFiles} from "../../bridge/messages"
import type {HostConnection} from "./host-connection"

/**
 * Pages ask for a file's path while they handle a drop or a choice, but only the shell knows it, and it
 * answers later. So these events are held back, the paths fetched, and the events then sent on.
 * @returns what answers a file's path
 */
export function deliverFilesWithPaths(host: HostConnection): (file: unknown) => string {
  const paths = new WeakMap<File, string>()
  const waiting = new Map<number, File[]>()
  let lastBatch = 0
  Object.defineProperty(window, waitingFiles, {value: waiting})

  async function learnPaths(files: File[]) {
    const batch = ++lastBatch
    waiting.set(batch, files)
    try {
      const found = (await host.invoke(shellChannels.filePaths, batch)) as string[]
      for (const [index, file] of files.entries()) paths.set(file, found[index] ?? "")
    } catch (error) {
      reportError(error) // the page still gets its event; the files have no path
    } finally {
      waiting.delete(batch)
    }
  }

  window.addEventListener(
    "drop",
    event => {
      if (!event.isTrusted || !event.dataTransfer?.files.length) return
      event.preventDefault()
      event.stopImmediatePropagation()
      const files = [...event.dataTransfer.files]
      const again = copyDrop(event, files)
      learnPaths(files).then(() => event.target?.dispatchEvent(again))
    },
    true,
  )

  // "input" comes first, then "change"; both wait for the same answer.
  let chosen: Promise<void> | undefined
  for (const type of ["input", "change"]) {
    window.addEventListener(
      type,
      event => {
        const input = event.composedPath()[0]
        if (!event.isTrusted || !(input instanceof HTMLInputElement) || !input.files?.length) return
        event.stopImmediatePropagation()
        if (type === "input") chosen = learnPaths([...input.files])
        chosen?.then(() => input.dispatchEvent(new Event(type, {bubbles: true, composed: event.composed})))
      },
      true,
    )
  }

  return file => (file instanceof File && paths.get(file)) || ""
}

function copyDrop(event: DragEvent, files: File[]): DragEvent {
  const data = new DataTransfer()
  for (const type of event.dataTransfer!.types)
    if (type !== "Files") data.setData(type, event.dataTransfer!.getData(type))
  for (const file of files) data.items.add(file)
  const {clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey} = event
  return new DragEvent("drop", {
    bubbles: true,
    cancelable: true,
    composed: true,
    dataTransfer: data,
    clientX,
    clientY,
    screenX,
    screenY,
    ctrlKey,
    shiftKey,
    altKey,
    metaKey,
  })
}
