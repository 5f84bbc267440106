/** Requests that any script of a page can raise and the workbench hears, as plain events of the page. */
import {isRecord} from "../core"

/**
 * The few members of the global object that are used here, described by hand. Nothing checks them
 * at run time, so a host without CustomEvent fails only when something is raised.
 */
interface PageEvents {
  addEventListener(name: string, listener: (event: {detail?: unknown}) => void): void
  removeEventListener(name: string, listener: (event: {detail?: unknown}) => void): void
  dispatchEvent(event: object): boolean
  CustomEvent: new (name: string, options: {detail: unknown}) => object
}

const page = globalThis as unknown as PageEvents

/**
 * Listeners run before this returns. Nothing is queued, so a request raised before anyone listens
 * is lost.
 */
const raise = (name: string, detail: unknown) => {
  page.dispatchEvent(new page.CustomEvent(name, {detail}))
}

/**
 * Removal needs the very function that was added, so the wrapper is kept for the returned
 * function. Each call adds a wrapper of its own: a handler passed twice is called twice.
 */
function hear(name: string, handle: (detail: unknown) => void): () => void {
  const listener = ({detail}: {detail?: unknown}) => handle(detail)
  page.addEventListener(name, listener)
  return () => page.removeEventListener(name, listener)
}

/**
 * Tabs and line breaks count as control characters and are refused. The empty string passes, so
 * callers that need some text must check for it themselves.
 */
const isCleanText = (value: unknown): value is string => typeof value === "string" && !/[\0-\x1f]/.test(value)

// ------------------------------------------------------------------------------ notifications

const notificationTypes = ["success", "error", "warning", "info"] as const

export interface PluginNotification {
  type: (typeof notificationTypes)[number]
  title: string
  content?: string
}

/**
 * An unknown type, or a content of null, drops the whole notification. Further fields are let
 * through.
 */
const isNotification = (value: unknown): value is PluginNotification =>
  isRecord(value) &&
  (notificationTypes as readonly unknown[]).includes(value.type) &&
  typeof value.title === "string" &&
  (value.content === undefined || typeof value.content === "string")

export const notifyPlugin = (notification: PluginNotification) =>
  raise("folivant:plugin-notification", notification)

export const onPluginNotification = (listener: (notification: PluginNotification) => void) =>
  hear("folivant:plugin-notification", detail => {
    if (isNotification(detail)) listener(detail)
  })

// ------------------------------------------------------------------------------ opening files

/** How a file that a plugin opens is shown. */
export interface TabPresentation {
  tabLabel?: string
  sidebarPluginId?: string
  hideDirectory?: boolean
}

export interface OpenWorkspaceFileOptions {
  createOnSave?: boolean
  keepWorkspace?: boolean
  presentation?: TabPresentation
}

/**
 * At least one ASCII letter, digit, "_" or "-": "control-board" passes, "a/b" and "" do not.
 */
const isPluginId = (value: unknown): value is string => typeof value === "string" && /^[\w-]+$/.test(value)

/** What of any value can be shown; nothing when it is no record. */
export function validTabPresentation(value: unknown): TabPresentation | undefined {
  if (!isRecord(value)) return undefined
  const presentation: TabPresentation = {}
  const {tabLabel, sidebarPluginId, hideDirectory} = value
  // Each field is judged alone, and a bad one is left out without spoiling the rest: {tabLabel: "
  // Notes ", sidebarPluginId: "a/b", hideDirectory: 1} gives {tabLabel: "Notes"}.
  if (isCleanText(tabLabel) && tabLabel.trim()) presentation.tabLabel = tabLabel.trim()
  if (isPluginId(sidebarPluginId)) presentation.sidebarPluginId = sidebarPluginId
  if (hideDirectory === true) presentation.hideDirectory = true
  return presentation
}

/**
 * Without options the detail is the bare path. With them the path is spread in last, so it wins
 * over a field of that name in the options.
 */
export const openWorkspaceFile = (path: string, options?: OpenWorkspaceFileOptions) =>
  raise("folivant:open-workspace-file", options ? {...options, path} : path)

export const onOpenWorkspaceFile = (listener: (path: string, options?: OpenWorkspaceFileOptions) => void) =>
  hear("folivant:open-workspace-file", detail => {
    const path = isRecord(detail) ? detail.path : detail
    if (!isCleanText(path) || !path) return
    // A bare path reaches the listener without options, whereas a record yields an options object
    // in which missing flags have become false.
    if (!isRecord(detail)) return listener(path)
    listener(path, {
      createOnSave: detail.createOnSave === true,
      keepWorkspace: detail.keepWorkspace === true,
      presentation: validTabPresentation(detail.presentation),
    })
  })

// ------------------------------------------------------------------------------ preferences

export const openApplicationSettings = () => raise("folivant:open-application-settings", undefined)

/**
 * The listener is passed on as it is, so it does receive the event's detail, as an argument that
 * its type leaves out.
 */
export const onOpenApplicationSettings = (listener: () => void) =>
  hear("folivant:open-application-settings", listener)

export const openPluginPreferences = (pluginId: string) => raise("folivant:open-plugin-preferences", pluginId)

export const onOpenPluginPreferences = (listener: (pluginId: string) => void) =>
  hear("folivant:open-plugin-preferences", detail => {
    // Raising checks nothing, so an id of the wrong form is dropped here, without an error.
    if (isPluginId(detail)) listener(detail)
  })

// ------------------------------------------------------------------------------ proposed edits

/** How far the user has got with the edits that were proposed together. */
export interface ReviewProgress {
  proposalId: string
  accepted: number
  rejected: number
  /** Gone because the user has changed their text. */
  outdated: number
  remaining: number
  /** Whether those that remain still wait in the document. */
  reviewPending: boolean
}

export const reviewChanged = (progress: ReviewProgress) => raise("folivant:review-changed", progress)

export const onReviewChanged = (listener: (progress: ReviewProgress) => void) =>
  hear("folivant:review-changed", detail => {
    if (isRecord(detail)) listener(detail as unknown as ReviewProgress)
  })
