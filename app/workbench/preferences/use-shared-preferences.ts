import {tryOnScopeDispose} from "@vueuse/core"
import {
  changedPreferences,
  type PreferencesModel,
  presentPreferences,
  storePreferences,
  useAppStore,
} from "../../stores"
import {editorRepo} from "../../views"

/** Each window has its own editing mode, which a key changes beside the text. */
const present = (): PreferencesModel => ({...presentPreferences(), editingMode: "wysiwyg"})

/** A preference that is saved in one window acts in all others, too. */
export function useSharedPreferences() {
  const channel = new BroadcastChannel("folivant:preferences")
  let known = present()

  const stop = useAppStore().$onAction(({name}) => {
    if (name !== "saveSetting") return
    const now = present()
    const changes = changedPreferences(now, known)
    known = now
    if (Object.keys(changes).length) channel.postMessage(changes)
  })
  channel.onmessage = async ({data}: MessageEvent<Partial<PreferencesModel>>) => {
    await storePreferences(data)
    known = present()
    await editorRepo.applyEditorPreferences()
  }
  tryOnScopeDispose(() => {
    stop()
    channel.close()
  })
}
