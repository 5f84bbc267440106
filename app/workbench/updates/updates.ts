import {reactive, ref, shallowRef} from "vue"
import {hasCode} from "../../../packages/core"
import type {UpdateInfo, UpdaterStatus} from "../../../packages/core/channels/updater"
import {messages, showMessage} from "../../elements/feedback"
import {failureText, t} from "../../i18n"
import {untilTypingPauses, updaterApi} from "../../services"

/** The card in the window's corner that tells of an update. */
export const updatePanel = reactive({
  state: "checking" as UpdaterStatus["state"],
  version: "",
  message: "",
  isVisible: false,
})

/** The offered version whose notes the user reads. */
export const offeredUpdate = shallowRef<UpdateInfo>()
/** A downloaded update waits for the user's word. */
export const isReadyToInstall = ref(false)
/** Shown as a dot at the settings. */
export const isUpdatePending = ref(false)

/** A message that stays until its work is done. */
function showProgress(text: string) {
  const id = messages.add({
    title: text,
    status: "info",
    type: "foreground",
    duration: Number.POSITIVE_INFINITY,
  })
  return {update: (title: string) => messages.update(id, {title}), close: () => messages.close(id)}
}

function showNewVersionDialog(info: UpdateInfo) {
  offeredUpdate.value = info
}

/** Follows what the host tells of updates, in whichever window they were asked for. */
export async function handleUpdateStatus({state, info, message = "", automatic}: UpdaterStatus) {
  if (automatic) {
    if (state === "available" && info) {
      // It comes unasked, maybe into a sentence.
      await untilTypingPauses()
      showNewVersionDialog(info)
    } else if (state === "error")
      Object.assign(updatePanel, {state, message: t("ui.update_network_failed"), isVisible: true})
    return
  }
  isUpdatePending.value = ["available", "downloading", "downloaded", "installing"].includes(state)
  Object.assign(updatePanel, {state, message, isVisible: state === "downloaded" || state === "error"})
  if (info) updatePanel.version = info.version
}

let checking: Promise<void> | undefined

/** Looks for a newer version because the user wants to know; a second request joins the first. */
export function checkForUpdates(): Promise<void> {
  checking ??= (async () => {
    const progress = showProgress(t("ui.checking_for_updates"))
    try {
      const info = await updaterApi.check()
      if (info.enabled) showNewVersionDialog(info)
      else showMessage("success", t("ui.up_to_date"))
    } catch (error) {
      showMessage("error", failureText(error))
    } finally {
      progress.close()
      checking = undefined
    }
  })()
  return checking
}

export async function downloadUpdate() {
  const progress = showProgress(t("ui.downloading_update_0"))
  const stop = updaterApi.onStatus(({state, progress: percent = 0}) => {
    if (state === "downloading") progress.update(t("ui.downloading_progress", {progress: percent}))
  })
  try {
    await updaterApi.download()
    isReadyToInstall.value = true
  } catch (error) {
    showMessage("error", failureText(error))
  } finally {
    stop()
    progress.close()
  }
}

/** Answers whether that worked: the application quits, or the installer is shown to the user, who goes on. */
export async function installUpdate(): Promise<boolean> {
  try {
    await updaterApi.install()
    return true
  } catch (error) {
    if (!hasCode(error, "CANCELLED")) showMessage("error", failureText(error))
    return false
  }
}
