import {type Component, defineAsyncComponent} from "vue"
import type {DocumentKind} from "./document-kind"
import ImageDocumentHost from "./image/ImageDocumentHost.vue"
import MarkdownView from "./markdown/MarkdownView.vue"
import UnknownDocument from "./unknown/UnknownDocument.vue"

/** Loaded with the first file that needs it: most windows begin with a note. */
const CodeDocuments = defineAsyncComponent(() => import("./code/CodeDocumentWorkspace.vue"))

const PluginDocument = defineAsyncComponent(() => import("./plugin/PluginView.vue"))

interface ViewOfKind {
  /** Takes `DocumentViewProps` and exposes a `DocumentView`. */
  component: Component
  /** One view for all documents of the kind; it stays when another kind comes to the front. Else each gets its own. */
  isShared?: boolean
}

const views: Partial<Record<DocumentKind, ViewOfKind>> = {
  markdown: {component: MarkdownView, isShared: true},
  image: {component: ImageDocumentHost},
  plugin: {component: PluginDocument},
  code: {component: CodeDocuments, isShared: true},
}

const unknown: ViewOfKind = {component: UnknownDocument}

/** What shows documents of a kind. */
export const viewOfKind = (kind: DocumentKind): ViewOfKind => views[kind] ?? unknown
