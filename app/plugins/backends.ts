import {reactive} from "vue"
import type {PluginManifest} from "../../packages/plugin-core"
import {failureText} from "../i18n"
import {pluginBackendApi} from "../services"

type Plugin = Pick<PluginManifest, "id" | "version" | "build">

/** Builds whose backend the host runs for this window, by plugin id. */
const active = reactive(new Map<string, string | undefined>())
/** Why a plugin has no backend, by its id. */
const failures = reactive(new Map<string, string>())
/** Builds whose backend this window needs. */
const wanted = new Map<string, string | undefined>()
/** The steps of a plugin follow one another, whatever becomes of them. */
const steps = new Map<string, Promise<void>>()

function queue(id: string, step: () => Promise<void>): Promise<void> {
  const result = (steps.get(id) ?? Promise.resolve()).then(step)
  const settled = result
    .catch(() => {})
    .then(() => {
      if (steps.get(id) === settled) steps.delete(id)
    })
  steps.set(id, settled)
  return result
}

export const isPluginBackendActive = ({id, build}: Plugin) => active.has(id) && active.get(id) === build

export const pluginBackendFailure = (id: string) => failures.get(id)

/** Settles when the host runs the backend, or when something else is wanted by then. */
export function activatePluginBackend(plugin: Plugin): Promise<void> {
  const {id, version, build} = plugin
  wanted.set(id, build)
  return queue(id, async () => {
    if (wanted.get(id) !== build || isPluginBackendActive(plugin)) return
    failures.delete(id)
    try {
      await pluginBackendApi.activate(id, true, version)
    } catch (error) {
      failures.set(id, failureText(error))
      throw error
    }
    if (wanted.get(id) === build) active.set(id, build)
  })
}

export function deactivatePluginBackend(id: string): Promise<void> {
  wanted.delete(id)
  active.delete(id)
  return queue(id, async () => {
    if (!wanted.has(id)) await pluginBackendApi.activate(id, false, "")
  })
}
