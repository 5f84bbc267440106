import * as ai from "../../packages/core/channels/ai"
import type {Shell, ShellWindow} from "../../shell"
import type {Ipc} from "../ipc"
import {answerWindows} from "../localized-error"
import {AiActivity} from "./activity"
import {AiRelay, type Asker} from "./relay"
import {AiSettingsFile} from "./settings-file"

interface AiIpcOptions extends Pick<Shell, "dialogs" | "secrets"> {
  ipc: Ipc
  userData: string
}

/** Answers the windows' questions about AI providers and passes their requests on. */
export function registerAiIpc({ipc, userData, dialogs, secrets}: AiIpcOptions): {activity: AiActivity} {
  const settings = new AiSettingsFile(userData, secrets)
  const relay = new AiRelay(settings)
  const activity = new AiActivity()

  const askerOf = (window: ShellWindow): Asker => ({
    id: window.id,
    language: dialogs.looks.of(window).language,
    onGone(leave) {
      const stops = [window.onPageLeft(leave), window.onClosed(leave)]
      return () => {
        for (const stop of stops) stop()
      }
    },
  })

  const answer = answerWindows(dialogs.looks)

  ipc.serve(ai, {
    settings: window => answer(window, () => settings.settings()),
    saveSettings: (window, change) => answer(window, () => settings.saveSettings(change)),
    providers: window => answer(window, () => settings.providers()),
    saveProvider: (window, change) => answer(window, () => settings.saveProvider(change)),
    deleteProvider: (window, id) => answer(window, () => settings.deleteProvider(id)),
    providerCredentials: (window, id) => answer(window, () => settings.providerCredentials(id)),
    chat: (window, id, messages, options = {}) =>
      answer(window, () =>
        activity.track(() =>
          relay.chat(askerOf(window), id, messages, options, delta => ipc.send(window, ai.delta, delta)),
        ),
      ),
    modelRequest: (window, id, request, options = {}) =>
      answer(window, () =>
        activity.track(() =>
          relay.modelRequest(askerOf(window), id, request, options, frame =>
            ipc.send(window, ai.modelStream, frame),
          ),
        ),
      ),
    cancel: (window, id) => relay.cancel(window, id),
  })
  return {activity}
}
