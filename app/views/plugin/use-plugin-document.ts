import {computed, onBeforeUnmount, type Ref, ref, shallowReactive, watch} from "vue"
import {
  type DocumentState,
  errorFrom,
  type FailureKey,
  failure,
  isDocumentDirty,
} from "../../../packages/core"
import {failureText} from "../../i18n"
import {loadInstalledPluginEntry} from "../../plugins/plugin-entry"
import {
  conditionOf,
  type DocumentFacts,
  documentLifecycle,
  documentsApi,
  type PreparationReason,
} from "../../services"
import {usePluginMarketStore} from "../../stores"
import type {RecoverableDocument} from "../recovery/recoverable-document"

/** The agreement between the application and what edits a plugin's documents. */
const PROTOCOL_VERSION = 1

/** What the component of a plugin that edits documents exposes. */
export interface DocumentRuntime {
  documentProtocolVersion: typeof PROTOCOL_VERSION
  /** Finishes input, hands every edit to the host's document, and holds further ones back until `resume`. */
  prepare(): Promise<unknown>
  resume(): void
  flush?(): Promise<unknown>
  /** The present text with all unsaved edits. */
  getDraft?(): Promise<string | undefined>
  retry?(): Promise<unknown>
  discard?(): Promise<unknown>
}

const isRuntime = (mounted: Partial<DocumentRuntime>): mounted is DocumentRuntime =>
  mounted.documentProtocolVersion === PROTOCOL_VERSION &&
  typeof mounted.prepare === "function" &&
  typeof mounted.resume === "function"

/** These end the window: what could not be handed over would be lost. */
const closingReasons: readonly PreparationReason[] = ["close", "quit", "update"]

/** Stands between a plugin's component and the window's documents. */
export function usePluginDocument(
  path: () => string,
  pluginId: () => string,
  mounted: Readonly<Ref<Partial<DocumentRuntime> | null>>,
  onError: (error: unknown) => void,
) {
  const documentId = ref("")
  const isRejected = ref(false)
  const openError = ref("")
  const facts: DocumentFacts = shallowReactive({
    path: "",
    isReadOnly: false,
    isLossy: false,
    condition: "clean",
    failure: "",
  })
  /** Moves on with every document; an answer for an older one is given back. */
  let generation = 0

  const market = usePluginMarketStore()
  const plugin = computed(() => market.getEnabledPluginManifests().find(({id}) => id === pluginId()))
  const isEditor = computed(() => plugin.value?.documentAccess !== "read-only")
  const isOutdated = computed(
    () => isEditor.value && plugin.value?.documentProtocolVersion !== PROTOCOL_VERSION,
  )
  const component = computed(() => {
    if (!plugin.value?.runtimeEntry || isOutdated.value || isRejected.value) return undefined
    const {id, runtimeEntry, build} = plugin.value
    return loadInstalledPluginEntry(market.remotePluginDir, id, runtimeEntry, "runtime", build)
  })
  /** The mounted component, once it has shown that it keeps to the agreement. */
  const runtime = computed(() => {
    const {value} = mounted
    return isEditor.value && value && isRuntime(value) ? value : undefined
  })
  watch(mounted, value => {
    if (value && isEditor.value && !isRuntime(value)) isRejected.value = true
  })

  function fail(error: unknown) {
    facts.failure = failureText(error)
    if (facts.condition === "edited" || facts.condition === "clean") facts.condition = "failed"
    onError(error)
  }

  function follow(state: DocumentState) {
    if (state.documentId !== documentId.value) return
    const isDirty = isDocumentDirty(state)
    if (!isDirty) facts.failure = ""
    Object.assign(facts, {
      path: state.path,
      isReadOnly: state.writable === false,
      isLossy: state.isLossy ?? false,
      condition: conditionOf({...state, isDirty, hasFailed: facts.failure !== ""}),
    })
  }

  // ------------------------------------------------------------------------------ the document

  /** Edits that are not saved stay with the host. */
  const release = (id: string) =>
    documentsApi
      .release(id, false, true)
      .catch(error => console.error("Plugin document release retained pending changes", error))

  async function open() {
    const own = ++generation
    const left = documentId.value
    documentId.value = openError.value = facts.failure = ""
    isRejected.value = false
    try {
      if (plugin.value && isEditor.value && !isOutdated.value) {
        const opened = await documentsApi.open(path())
        if (own === generation) {
          documentId.value = opened.documentId
          follow(opened)
        } else release(opened.documentId)
      }
    } catch (error) {
      if (own === generation) {
        openError.value = failureText(error)
        onError(error)
      }
    }
    if (left) release(left)
  }

  watch(() => [path(), pluginId(), plugin.value?.build, isEditor.value], open, {immediate: true})

  async function prepare(reason: PreparationReason) {
    try {
      if (documentId.value) await runtime.value?.prepare()
    } catch (error) {
      fail(error)
      runtime.value?.resume()
      if (closingReasons.includes(reason)) throw error
    }
  }

  const stops = [
    documentLifecycle.register({prepare, resume: () => runtime.value?.resume()}),
    documentsApi.onChange(follow),
  ]
  onBeforeUnmount(() => {
    generation++
    for (const stop of stops) stop()
    if (documentId.value) release(documentId.value)
  })

  // ------------------------------------------------------------------------------ after a failure

  /** Lets the plugin take one of the ways out. */
  async function ask<Way extends "retry" | "getDraft" | "discard">(way: Way, refusal: FailureKey) {
    const present = runtime.value
    const take = present?.[way]
    if (!take) throw failure(refusal)
    try {
      return (await take.call(present)) as Awaited<ReturnType<NonNullable<DocumentRuntime[Way]>>>
    } finally {
      present.resume()
    }
  }

  /** What the plugin holds, as the window's own documents are. */
  const recoverable: RecoverableDocument = {
    facts,
    get id() {
      return documentId.value
    },
    versions: () => documentsApi.versions(documentId.value),
    async save() {
      await ask("retry", "pluginWithoutRetry")
      facts.failure = ""
    },
    async overwrite(expectedDisk) {
      const result = await documentsApi.save(documentId.value, true, expectedDisk)
      if (result.status !== "saved" && result.status !== "unchanged") throw errorFrom(result)
    },
    async discard(options) {
      if (options) return (await documentsApi.discard(documentId.value, options)) !== null
      await ask("discard", "pluginWithoutDiscard")
      return true
    },
    async draft() {
      const draft = await ask("getDraft", "pluginWithoutDraft")
      if (draft === undefined) throw failure("pluginWithoutDraft")
      return draft
    },
    async takeOver() {
      follow(await documentsApi.takeOver(documentId.value))
    },
  }

  return {
    plugin,
    isEditor,
    component,
    runtime,
    openError,
    recoverable,
    /** Whether the component can be shown: one that edits needs its document first. */
    isReady: computed(() => Boolean(component.value && (!isEditor.value || documentId.value))),
    fail,
  }
}
