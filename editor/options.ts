import type {DiagramValidation} from "../packages/core/channels/plantuml"
import type {ChangeBatch} from "../packages/core/documents"
import type {SyntaxOptions} from "./markdown/syntax-options"
import type {ShortcutOverrides} from "./shortcuts"

export type EditorMode = "visual" | "source"

/** What the user has set for all editors. What is missing takes the value given here. */
export interface EditorPreferences {
  /** Switches of the Markdown dialect; what it doesn't say is on. */
  syntaxOptions?: Partial<SyntaxOptions>
  /** "zh-CN" by default. Only "en" gives English texts. */
  locale?: string
  /** On unless false. */
  autocompletion?: boolean
  spellcheck?: boolean
  /** Line numbers in the source mode. On unless false. */
  sourceLineNumbers?: boolean
  /** On unless false. */
  completedTaskStrikethrough?: boolean
  showHardBreaks?: boolean
  /** Line numbers in fenced code. On unless false. */
  codeLineNumber?: boolean
  /** The toolbar above a selection. */
  selectionMenu?: boolean
  /** On unless false. */
  showImageCaptions?: boolean
  /** Address of a PlantUML rendering service; empty for the default one. */
  plantumlServer?: string
  /** "wiki" writes references as wiki links, anything else as Markdown links. */
  referenceLinkFormat?: string
  highlightCurrentBlock?: boolean
  focusMode?: boolean
}

/** Says which text a change belongs to. */
export interface ChangeNotice {
  documentId: string
  /** Rises with every notice of a document; numbers may be left out. */
  version: number
  source: "edit"
}

/** A change callback may answer a promise; `prepare` then waits for it. */
export type ChangeCallback = (text: string, notice: ChangeNotice) => unknown
/** Gets one batch a transaction, in offsets of the file's text; they apply one after the other. */
export type ChangeSetCallback = (changes: ChangeBatch[], notice: ChangeNotice) => unknown

export type ReferenceSyntax = "wiki" | "markdown"

/** Another file, or a place in one, as a document refers to it. */
export interface Reference {
  /** A wiki path or an address, with "#" and a fragment where it leads into the file. */
  target: string
  syntax: ReferenceSyntax
  /** The address of the file in which it stands, where that isn't the edited document. */
  sourceHref?: string
}

type ReferenceStatus = "resolved" | "ambiguous" | "unresolved"
type ReferenceAnchorStatus = "resolved" | "conflict" | "unresolved"

/** What a reference leads to. */
export interface ReferenceResolution {
  status: ReferenceStatus
  /** The file's full path as an address, with the reference's fragment. */
  href?: string
  /** Only for references with a fragment, as far as it can be looked for. */
  anchorStatus?: ReferenceAnchorStatus
  /** The files that may be meant, relative to the workspace. */
  candidates?: string[]
}

/** A referenced file as the application reads it. */
export interface ReferenceFile {
  /** Its name. */
  title: string
  kind: "image" | "pdf" | "markdown" | "text" | "file"
  href?: string
  /** Where a page can load the content; for pictures and PDF files. */
  url?: string
  content?: string
  status?: ReferenceStatus
  anchorStatus?: ReferenceAnchorStatus
}

/** Without paths, anything may have changed. */
export interface ReferenceChange {
  /** Full paths with "/" separators. */
  paths?: string[]
  /** Files have appeared or gone: names may lead elsewhere now. */
  structureChanged?: boolean
}

/** What the application does for the files that a document refers to. */
export interface ReferenceOptions {
  /** Reads a file by its address, or by a wiki target that wasn't resolved before. */
  onReadReference?(
    target: string,
    signal: AbortSignal,
    syntax?: "wiki",
    sourceHref?: string,
  ): Promise<ReferenceFile | null>
  onResolveReferenceTarget?(reference: Reference, signal: AbortSignal): Promise<ReferenceResolution>
  onResolveReference?(target: string, signal: AbortSignal): Promise<ReferenceResolution>
  /** What was read or resolved is only kept while this tells of changes. Answers a function that unsubscribes. */
  onReferenceChange?(listener: (change: ReferenceChange) => void): () => void
  onSuggestReferenceFiles?(
    query: string,
    signal: AbortSignal,
    syntax?: "wiki",
  ): Promise<{name: string; href: string; path: string}[]>
  onPickReferenceFile?(
    markdownOnly: boolean,
  ): Promise<{title: string; href: string; content?: string} | undefined>
  onOpenReference?(target: string, syntax?: "wiki", sourceHref?: string): void
  /** Deletes an embedded file, if the user agrees. Answers whether it is gone, and tells of failures itself. */
  onDeleteReferenceFile?(path: string): Promise<boolean>
}

/** A plugin whose files can be embedded in documents. */
export interface DocumentPlugin {
  id: string
  label: string
  icon(): string | undefined
  supportedExtensions: readonly string[]
  create(): Promise<{plugin: string; src: string; title?: string; rollback?(): unknown}>
  /** Answers the function that takes the plugin's view out again. */
  mount(element: HTMLElement, reference: {src: string; title?: string}, readOnly: boolean): () => void
}

/** Remembers which headings and blocks the user has folded. */
export interface BlockFolding {
  isCollapsed(key: string): boolean
  setCollapsed(key: string, collapsed: boolean): void
}

/** Kept and read again later: don't change it once it is handed over. */
export interface EditorOptions {
  /** Where the editor is put. */
  element: HTMLElement
  /** The file's text, with its own line breaks. */
  content?: string
  mode?: EditorMode
  documentId?: string
  readOnly?: boolean
  preferences?: EditorPreferences
  /** Id of a document theme; "github-light" by default. */
  theme?: string
  documentPlugins?: readonly DocumentPlugin[]
  blockFolding?: BlockFolding
  shortcutOverrides?: ShortcutOverrides
  /** Gets the whole text. Not called while `onChangeSet` is there. */
  onChange?: ChangeCallback
  onChangeSet?: ChangeSetCallback
  /** Asks the server whether it can draw a diagram; default: the page does, as far as the server lets it. */
  validatePlantUml?(source: string, serverUrl: string): Promise<DiagramValidation>
  referenceOptions?: ReferenceOptions
  /** Stores a pasted or dropped picture. */
  onInsertImage?(file: File): Promise<{src: string; alt?: string}>
  /** Stores other files and answers the Markdown that refers to them. */
  onInsertFileLinks?(files: File[], transfer: DataTransfer): Promise<string | undefined>
  /** Further drag types that count as files while `onInsertFileLinks` is there. */
  fileDropMimeTypes?: readonly string[]
  /** For editors that a plugin shows: not part of the window's outline and editor registry. */
  standalone?: boolean
}
