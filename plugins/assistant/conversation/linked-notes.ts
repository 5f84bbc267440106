import {baseName, decodeAddress} from "../../../packages/core"
import {getWorkspaceAgentAPI, notifyPlugin, openWorkspaceFile} from "../../../packages/plugin-core"
import type {Texts} from "../texts"
import {workspaceRoot} from "./tools"

interface Files {
  listFiles(paging: {query: string; limit: number}): {files: {relativePath: string}[]}
}

/** The file of the window's folder that a link means: models write paths from its root, or just a name. */
function findNote(address: string): string | undefined {
  const path = decodeAddress(address.split("#")[0]!).replace(/^(?:\.?\/)+/, "")
  const {files} = getWorkspaceAgentAPI<object & Files>().listFiles({
    query: baseName(path).slice(0, 200),
    limit: 100,
  })
  const paths = files.map(({relativePath}) => relativePath)
  return paths.find(known => known === path) ?? paths.find(known => known.endsWith(`/${path}`))
}

/** Opens the note that a link of an answer leads to. */
export function openLinkedNote(event: MouseEvent, {noteMissing}: Texts) {
  const link = (event.target as Element).closest<HTMLElement>("a[data-qz-local-path]")
  if (!link) return
  event.preventDefault()
  const note = findNote(link.dataset.qzLocalPath!)
  if (note) openWorkspaceFile(`${workspaceRoot()}/${note}`)
  else notifyPlugin({type: "info", title: noteMissing})
}
