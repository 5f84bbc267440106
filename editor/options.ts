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

export interface Reference {
  target: string
  syntax: ReferenceSyntax
  sourceHref?: string
}

/** A referenced file as the application reads it. */
export interface ReferenceContent {
  title: string
  kind: string
  href: string
  url?: string
  content?: string
}

export interface ReferenceResolution {
  status: "resolved" | "ambiguous" | "unresolved"
  resolvedPath?: string
  candidates?: string[]
}

/** Without paths, anything may have changed. */
export interface ReferenceChange {
  paths?: string[]
  structureChanged?: boolean
}

/** What the application does for the files that a document refers to. */
export interface ReferenceOptions {
  onReadReference?(
    target: string,
    signal: AbortSignal,
    syntax?: "wiki",
    sourceHref?: string,
  ): Promise<ReferenceContent | null>
  onResolveReferenceTarget?(reference: Reference, signal: AbortSignal): Promise<ReferenceResolution>
  onResolveReference?(target: string, signal: AbortSignal): Promise<ReferenceResolution>
  /** Answers a function that unsubscribes. */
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
  onDeleteReferenceFile?(href: string): Promise<boolean>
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
