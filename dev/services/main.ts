/*
 * Puts the desktop services behind panels of buttons, so that they can be tried by hand on a
 * chosen folder. An action given to `addPanel` may print while it runs, and its result or error is
 * printed when it ends. Actions read the folder field anew through `folder()`, so a change affects
 * the next action and not a running watch or search. Watching and searching each keep one handle
 * in a module variable, through which a new start or the stop button ends the one before.
 */
import {desktop} from "../../app/services"
import type {SearchSession} from "../../app/services/search"
import type {WatchEvent} from "../../packages/core/channels/files"
import {addPanel, type Print} from "./panel"
import {sampleHtml, sampleMarkdown} from "./sample"

const {appApi, dialogApi, exportApi, fileAssociationApi, fsApi, graphIndexApi, initialNotesApi} = desktop
const {languageApi, pluginMarketApi, privacyPolicyApi, searchApi, telemetryApi, userStateApi} = desktop

const folderField = document.querySelector<HTMLInputElement>("#folder")!
/**
 * Drops one slash at the end, so that "/notes/" and "/notes" lead to the same paths.
 */
const folder = () => folderField.value.replace(/\/$/, "")
const notePath = () => `${folder()}/计划.md`

document.querySelector<HTMLButtonElement>("#choose")!.onclick = async () => {
  // When the dialog gives no folder, the one in the field stays.
  folderField.value = (await dialogApi.selectDir(folder())) ?? folder()
}

let stopWatching: (() => Promise<void>) | undefined

async function watch(print: Print) {
  // Waits until the earlier watch has ended, since `stopWatching` can hold only one handle.
  await stopWatching?.()
  const counts = new Map<string, number>()
  let timer = 0
  const note = (event: WatchEvent) => {
    counts.set(event.event, (counts.get(event.event) ?? 0) + 1)
    // Each event restarts the 300 ms, so a burst is printed once, as totals, after it has quieted
    // down: three changes and then one new file give "change" 3 and "addFile" 1.
    clearTimeout(timer)
    timer = window.setTimeout(() => {
      print(Object.fromEntries(counts))
      counts.clear()
    }, 300)
  }
  const names = ["addFile", "addDir", "change", "delFile", "delDir", "error"]
  const subscription = fsApi.watchDir(folder(), Object.fromEntries(names.map(name => [name, note])))
  // Kept before waiting for the start, so that a watch can be stopped while it is still starting.
  stopWatching = subscription
  await subscription.started
  return "Watching"
}

addPanel("Files", {
  List: () => fsApi.readDir(folder()),
  "Write a note": () => fsApi.writeFile(notePath(), sampleMarkdown),
  "Delete it": () => fsApi.remove(notePath()),
  Watch: watch,
  "Stop watching": () => stopWatching?.(),
})

const pattern = document.createElement("input")
pattern.placeholder = "Search for …"
let session: SearchSession | undefined

async function search(kind: "searchText" | "searchFiles", print: Print) {
  session?.cancel()
  let count = 0
  const startedAt = performance.now()
  const elapsed = () => `${Math.round(performance.now() - startedAt)} ms`
  session = searchApi[kind]({root: folder(), pattern: pattern.value}, event => {
    if (event.type === "warning") print("!", event.message)
    if (event.type !== "results") return
    const [first] = event.matches
    // The count is raised only after this test, so the time to the first result is printed for the
    // first batch and not for later ones.
    if (!count) print("First after", elapsed(), first!.relativePath)
    count += event.matches.length
  })
  const summary = await session.completion
  print(count, "after", elapsed(), summary)
}

addPanel(
  "Search",
  {
    Text: print => search("searchText", print),
    "File names": print => search("searchFiles", print),
    Stop: () => session?.cancel(),
  },
  pattern,
)

addPanel("Export", {
  PDF: () => exportApi.exportPdf(sampleHtml(), notePath()),
  HTML: () => exportApi.exportHtml(sampleHtml(), notePath()),
  "Markdown ZIP": async () => {
    const sourcePath = `${folder()}/图.txt`
    // The export is given only the path of the attachment, so the file has to be there first.
    // `sourcePath` is where it lies and `entryPath` its place in the archive.
    await fsApi.writeFile(sourcePath, "图")
    const attachments = [{sourcePath, entryPath: "assets/图.txt"}]
    return exportApi.exportMarkdownZip(sampleMarkdown, notePath(), attachments)
  },
})

addPanel("Pickers", {
  Folder: () => dialogApi.selectDir(folder()),
  File: () => dialogApi.selectFile(),
  "Save as": () => dialogApi.saveFile(notePath()),
})

/**
 * A name becomes the whole identity of a node: "a" gives the path "a.md", which the edges saved
 * below refer to.
 */
const node = (name: string) => {
  const links = {outgoing: [], incoming: []}
  const path = `${name}.md`
  return {path, name: path, title: name, extension: "md", size: 1, modifiedAt: "", ...links}
}

addPanel("State of the folder", {
  "Save links and folds": async () => {
    await graphIndexApi.save({
      schemaVersion: 1,
      workspace: folder(),
      generatedAt: new Date().toISOString(),
      nodes: [node("a"), node("b")],
      edges: [{source: "a.md", target: "b.md"}],
    })
    await userStateApi.saveBlockFolds(folder(), "a.md", {heading: true})
    await userStateApi.saveOutline(folder(), "a.md", ["heading"])
  },
  Load: async print => {
    print(await graphIndexApi.load(folder()))
    print(await userStateApi.loadBlockFolds(folder()), await userStateApi.loadOutline(folder()))
  },
  Database: () => graphIndexApi.databasePath(),
})

addPanel("Application", {
  Folders: async print => {
    print(await appApi.getInstallDir(), await appApi.getRemotePluginDir())
    print(await languageApi.initial(), await initialNotesApi.get())
  },
  "Welcome in English": () => initialNotesApi.prepare(folder(), "en"),
  "… in Chinese": () => initialNotesApi.prepare(folder(), "zh-CN"),
  Region: () => pluginMarketApi.getSource(),
  "Switch it": async () =>
    pluginMarketApi.setSource((await pluginMarketApi.getSource()) === "china" ? "github" : "china"),
  Association: () => fileAssociationApi.get(),
})

addPanel("Privacy", {
  Policy: async () => (await privacyPolicyApi.get("en", "privacy")).content,
  政策: async () => (await privacyPolicyApi.get("zh-CN", "privacy")).content,
  Licence: async () => (await privacyPolicyApi.get("en", "license")).content,
  // Differs from the next button only in `usage`; both accept the agreements.
  Accept: () => privacyPolicyApi.accept({agreementsAccepted: true, usage: false}),
  "Accept and join": () => privacyPolicyApi.accept({agreementsAccepted: true, usage: true}),
  Statistics: () => telemetryApi.get(),
})

folderField.value = await initialNotesApi.get()
// Set only once the field holds the folder that most panels work on.
document.body.dataset.ready = "yes"
