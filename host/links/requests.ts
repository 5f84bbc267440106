/*
 * Connects the windows with the link service. Each request has its scope checked and goes on as a
 * question, and changes that the service finds are broadcast. News reaches the service in two
 * ways: it is told of documents through the observer set here, and of files and folders through
 * the functions that are returned.
 */
import {join} from "node:path"
import {isDocumentDirty, isRecord, toForwardSlashes} from "../../packages/core"
import * as links from "../../packages/core/channels/links"
import type {Application} from "../../shell"
import type {DocumentService} from "../documents"
import type {FileObserver} from "../fs"
import type {Ipc} from "../ipc"
import {LinkService} from "./link-service"

interface LinkIpcOptions {
  ipc: Ipc
  app: Pick<Application, "folders">
  documentService: Pick<DocumentService, "list" | "observe">
}

function checkScope(scope: unknown) {
  // An empty root passes. Markdown links can be resolved without a workspace, and wiki links are
  // then answered as unresolved.
  const isValid =
    isRecord(scope) &&
    typeof scope.root === "string" &&
    Array.isArray(scope.pathPriorities) &&
    scope.pathPriorities.every(folder => typeof folder === "string")
  if (!isValid) throw new TypeError("Invalid workspace")
}

/** Answers the windows' questions about links. What it answers has to hear of changed files. */
export function registerLinkIpc({ipc, app, documentService}: LinkIpcOptions): FileObserver {
  const service = new LinkService({
    workerPath: join(app.folders.resources, "host", "link-reader.worker.js"),
    // A function instead of a list, so that each call sees the documents as they are at that
    // moment.
    unsavedNotes: () =>
      documentService.list().filter(state => isDocumentDirty(state) && /\.md$/i.test(state.path)),
    onChange: change => ipc.broadcast(links.linksChanged, change),
  })
  documentService.observe(() => service.documentsChanged())

  ipc.serve(links, {
    resolveLink(_, scope, link) {
      checkScope(scope)
      return service.ask("resolve", scope, link)
    },
    linksOf(_, scope, path) {
      checkScope(scope)
      return service.ask("linksOf", scope, path)
    },
    linkGraph(_, scope, countsWikiLinks) {
      checkScope(scope)
      // Anything but true itself counts as false, so the worker gets a real boolean.
      return service.ask("graph", scope, countsWikiLinks === true)
    },
    suggestFiles(_, scope, source, query, isWiki) {
      checkScope(scope)
      return service.ask("suggest", scope, source, query, isWiki === true)
    },
  })
  return {
    fileChanged: path => service.fileChanged(path),
    folderChanged: folder => service.folderChanged(toForwardSlashes(folder)),
    folderLeft: folder => service.folderLeft(toForwardSlashes(folder)),
  }
}
