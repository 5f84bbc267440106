/*
 * Exercises the package through its index: the order of versions, the verdict on manifests, the
 * registries, the Markdown editor as a text editor, and requests that pass through the page's
 * event functions. Providers, status items and outlines registered here are mostly left in place,
 * so a new test should not count on empty registries. Only the last group replaces globals, and it
 * restores them after each test.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from "vitest"
import {
  createStatusBarItem,
  getPluginOutline,
  getStatusBarItems,
  getTextEditorContextAPI,
  isHostVersionAtLeast,
  notifyPlugin,
  onOpenWorkspaceFile,
  onPluginNotification,
  openWorkspaceFile,
  pluginCompatibility,
  pluginCompatibilityMessage,
  publishPluginOutline,
  registerTextEditorContextAPI,
  textEditorContextFromAgent,
} from "."

describe("versions", () => {
  it("rise in this order", () => {
    // Numeric parts of a prerelease rank below words, so "2" comes before "alpha". They compare as
    // numbers, which puts "alpha.10" after "alpha.2"; as strings they would change places.
    const rising = [
      "1.0.0-2",
      "1.0.0-alpha",
      "1.0.0-alpha.1",
      "1.0.0-alpha.2",
      "1.0.0-alpha.10",
      "1.0.0-beta",
      "1.0.0",
      "1.0.1",
      "1.10.0",
      "2.0.0",
    ]
    // Compares each version with each, itself included, so equal versions must count as "at
    // least".
    for (const [index, version] of rising.entries())
      for (const [otherIndex, other] of rising.entries())
        expect(isHostVersionAtLeast(version, other), `${version} ≥ ${other}`).toBe(index >= otherIndex)
  })

  it.each(["01.0.0", "1.0", "v1.0.0", "", undefined])("are not %s", version => {
    // False both ways round: a false answer may mean that one side is no version, not that the
    // other is newer.
    expect(isHostVersionAtLeast(version, "0.0.1")).toBe(false)
    expect(isHostVersionAtLeast("9.0.0", version)).toBe(false)
  })
})

// Rows hold manifest, app version, reason and message. 0.6.5 just meets the default minimum, while
// an empty version can't be parsed and fails. The two themes differ in type: the number 2 lies
// above the supported 1, so the app is to be updated; the string "1" is no valid version, so the
// theme is.
it.each([
  [{id: "a"}, "0.6.5", "", ""],
  [{id: "a"}, "", "app-version", "Plugin a requires Folivant >= 0.6.5 and host API 1 (current unknown)"],
  [
    {id: "a", hostApiVersion: 2},
    "1.0.0",
    "host-api",
    "Plugin a requires Folivant >= 0.6.5 and host API 1 (current 1.0.0)",
  ],
  [
    {id: "t", kind: "theme", theme: {apiVersion: 2}},
    "1.0.0",
    "theme-api",
    "Theme t requires document-style API 2; supported: 1. Update Folivant.",
  ],
  [
    {id: "t", kind: "theme", theme: {apiVersion: "1"}},
    "1.0.0",
    "theme-api",
    "Theme t requires document-style API a declared version; supported: 1. Update the theme.",
  ],
])("judges %j in version %s", (manifest, version, reason, message) => {
  expect(pluginCompatibility(manifest, version).reason).toBe(reason)
  expect(pluginCompatibilityMessage(manifest, version)).toBe(message)
})

describe("registries", () => {
  it("ask the provider at every call, and only its own registration removes it", () => {
    // The provider reads this variable when it is called, so the assignment below changes the
    // answer without a new registration.
    let context: object | null = null
    const remove = registerTextEditorContextAPI(() => context as never)
    expect(getTextEditorContextAPI).toThrow("Please open a text document first.")
    context = {}
    expect(getTextEditorContextAPI()).toBe(context)
    const other = {}
    registerTextEditorContextAPI(() => other as never)
    // Comes after the second registration has taken over, and must not remove that one.
    remove()
    expect(getTextEditorContextAPI()).toBe(other)
  })

  it("replace a status item, whose old handle then does nothing", () => {
    const old = createStatusBarItem({pluginId: "p", id: "x", text: "old"})
    createStatusBarItem({pluginId: "p", id: "x", text: "new"})
    old.update({text: "changed"})
    old.dispose()
    expect(getStatusBarItems()).toEqual([{pluginId: "p", id: "x", text: "new"}])
  })

  it("find an outline by any spelling of its path", () => {
    // Publishing and reading both normalise the path, and the snapshot carries the normalised
    // form.
    publishPluginOutline({filePath: "C:\\Notes\\A.md", nodes: []})
    expect(getPluginOutline("c:/notes/a.md")).toEqual({filePath: "c:/notes/a.md", nodes: []})
  })
})

it("offers a Markdown editor's agent as a text editor", () => {
  const reviewChanges = vi.fn()
  const agent = {getDocumentInfo: () => ({readOnly: true}), reviewChanges} as never
  const context = textEditorContextFromAgent(agent)
  expect(textEditorContextFromAgent(agent)).toBe(context)
  expect(context.getCapabilities()).toMatchObject({
    language: "markdown",
    reviewTextEdits: false,
    textRanges: false,
  })
  // `text` must arrive as `markdown`, and with no options given the agent must see a single
  // argument.
  context.reviewChanges({edits: [{blockId: "b", text: "new"}]})
  expect(reviewChanges).toHaveBeenCalledExactlyOnceWith({edits: [{blockId: "b", markdown: "new"}]})
})

describe("requests of any script of the page", () => {
  beforeEach(() => {
    // A fresh target for each test drops the listeners of the one before, which these tests don't
    // remove themselves. The methods are bound because they are called as plain globals but need
    // their target as `this`.
    const page = new EventTarget()
    for (const name of ["addEventListener", "removeEventListener", "dispatchEvent"] as const)
      vi.stubGlobal(name, page[name].bind(page))
  })
  afterEach(() => void vi.unstubAllGlobals())

  it("open files with what is valid of their options", () => {
    const opened = vi.fn()
    onOpenWorkspaceFile(opened)
    openWorkspaceFile("/a.md")
    openWorkspaceFile("/b.md", {
      keepWorkspace: 1,
      presentation: {tabLabel: "  ", sidebarPluginId: "my plugin"},
    } as never)
    // An empty path, one with a line break and one that is no string must not reach the listener.
    for (const path of ["", "/a\n.md", 5]) openWorkspaceFile(path as string, {})
    // Without options the listener gets the path alone. Given options arrive completed: 1 is not
    // true, so `keepWorkspace` is false, and the blank label and the plugin id with a space are
    // dropped.
    expect(opened.mock.calls).toEqual([
      ["/a.md"],
      ["/b.md", {createOnSave: false, keepWorkspace: false, presentation: {}}],
    ])
  })

  it("notify with known types and texts only", () => {
    const heard = vi.fn()
    onPluginNotification(heard)
    // An unknown type or a content that is no text discards the whole notification, unlike the
    // options above, which lose only their invalid members.
    notifyPlugin({type: "debug", title: "x"} as never)
    notifyPlugin({type: "info", title: "x", content: 5} as never)
    notifyPlugin({type: "info", title: "x"})
    expect(heard).toHaveBeenCalledExactlyOnceWith({type: "info", title: "x"})
  })
})
