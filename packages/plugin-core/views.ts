import {providerRegistry} from "./registry"

export interface MarkdownPreviewOptions {
  /** Showing the text fetches nothing: pictures from outside become links. */
  asksNobody?: boolean
}

type RenderPreview = (markdown: string, options?: MarkdownPreviewOptions) => Promise<string>

const previews = providerRegistry<RenderPreview>("markdown-preview")

export const registerMarkdownPreviewRenderer = previews.register

/** Markdown as sanitised HTML. */
export async function renderMarkdownPreview(
  markdown: string,
  options?: MarkdownPreviewOptions,
): Promise<string> {
  const render = previews.get()
  if (!render) throw new Error("Markdown preview is not available in this host")
  return render(markdown, options)
}

export interface StandaloneEditorOptions {
  /** The element to mount in. */
  element: unknown
  /** For options that depend on the file's place. */
  path?: string
  markdown: string
  /** The caret begins behind the text, for who writes on. */
  startsAtEnd?: boolean
  onChange?(markdown: string): void
  signal?: unknown
}

export interface StandaloneEditor {
  getContent(): Promise<string>
  setContent(markdown: string): void
  prepare(): unknown
  resume(): void
  focus(): void
  destroy(): void
}

type StandaloneEditorFactory = (options: StandaloneEditorOptions) => Promise<StandaloneEditor>

const editors = providerRegistry<StandaloneEditorFactory>("standalone-markdown-editor")

export function registerStandaloneMarkdownEditor(factory: StandaloneEditorFactory) {
  editors.register(factory)
}

export async function mountStandaloneMarkdownEditor(
  options: StandaloneEditorOptions,
): Promise<StandaloneEditor> {
  const create = editors.get()
  if (!create) throw new Error("Standalone Markdown editing is unavailable")
  return create(options)
}

/** Shows the notice at the top of the element, and answers what takes it away. */
type ShowDocumentNotice = (element: unknown, document: unknown) => () => void

const notices = providerRegistry<ShowDocumentNotice>("document-notice")

export const registerDocumentNotice = notices.register

/**
 * Says what stands between a document and its file, as the window does above its own documents, with the same ways out:
 * a conflict, a file that is gone, edits that could not be saved.
 * @param document the `document` of a `PluginDocument`
 */
export const showDocumentNotice: ShowDocumentNotice = (element, document) => {
  const show = notices.get()
  if (!show) throw new Error("Document notices are unavailable")
  return show(element, document)
}
