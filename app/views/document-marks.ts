import {computed, onScopeDispose, ref, shallowReactive} from "vue"
import {DocumentStateTracker, documentsApi, pendingPaths} from "../services"
import {useFileTreeStore} from "../stores"

/** Documents that could not be loaded: their tabs say so, and close without a question. */
export const failedPaths = shallowReactive(new Set<string>())

/** The paths of all documents with unsaved edits. */
export function useUnsavedPaths() {
  const tree = useFileTreeStore()
  const tracker = new DocumentStateTracker()
  const notices = ref(0)
  const accept = (state: Parameters<DocumentStateTracker["accept"]>[0]) => {
    tracker.accept(state)
    notices.value++
  }
  onScopeDispose(documentsApi.onChange(accept))
  documentsApi.list().then(
    states => states.forEach(accept),
    () => {},
  )
  // As one text, which stays the same while nothing but the documents' contents changes.
  const paths = computed(() => {
    void notices.value
    const known = tracker.dirtyPaths(tree.opendFiles.map(({path}) => path))
    return [...new Set([...known, ...pendingPaths])].sort().join("\0")
  })
  return computed(() => new Set(paths.value.split("\0")))
}
