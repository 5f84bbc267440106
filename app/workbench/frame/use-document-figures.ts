import {onBeforeUnmount, ref, watch} from "vue"
import {countWords, currentDocumentText, fsApi, isTextLikeFile} from "../../services"
import {useExtensionTabsStore, useFileTreeStore} from "../../stores"
import {useUnsavedPaths} from "../../views"

/** Typing must not make the figures flicker or cost a key's time. */
const QUIET_PERIOD = 150

/** Longer files, in bytes, are not read for their figures alone: those come with the text when it shows. */
const MAX_READ = 1024 * 1024

async function readText(path: string) {
  const text = await fsApi.readFile(path)
  return {text, length: text.length}
}

/** Counts and saved size of the active document; undefined while unknown or meaningless. */
export function useDocumentFigures() {
  const tree = useFileTreeStore()
  const extensions = useExtensionTabsStore()
  const counts = ref<{characters: number; words: number}>()
  const savedSize = ref<number>()
  const unsaved = useUnsavedPaths()
  let generation = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  const hide = () => {
    counts.value = savedSize.value = undefined
  }

  async function read(path: string) {
    const own = ++generation
    try {
      const {size} = await fsApi.stat(path)
      const shown = currentDocumentText.value
      const isReadable = isTextLikeFile(path) && size <= MAX_READ
      const document = shown.path === path ? shown : isReadable ? await readText(path) : undefined
      if (own !== generation) return
      savedSize.value = size
      counts.value = document && countWords(document)
    } catch {
      if (own === generation) hide()
    }
  }

  watch(
    [
      () => (extensions.activeId ? "" : (tree.activeFile?.path ?? "")),
      currentDocumentText,
      () => unsaved.value.has(tree.activeFile?.path ?? ""),
    ],
    ([path], previous) => {
      clearTimeout(timer)
      if (path !== previous?.[0]) {
        generation++
        hide()
      }
      if (path) timer = setTimeout(() => read(path), QUIET_PERIOD)
    },
    {immediate: true},
  )
  onBeforeUnmount(() => {
    clearTimeout(timer)
    generation++
  })

  return {counts, savedSize}
}
