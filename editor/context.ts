import type {EditorState} from "@codemirror/state"
import type {EditorView} from "@codemirror/view"
import type {MarkdownBlock, MarkdownParser, SyntaxOptions} from "./markdown"
import type {MarkdownIndex} from "./markdown/block-index/records"
import type {GridPosition} from "./markdown/tables/grid"
import type {
  BlockFolding,
  ChangeCallback,
  DocumentPlugin,
  EditorMode,
  EditorOptions,
  EditorPreferences,
  ReferenceOptions,
} from "./options"
import type {ShortcutOverrides} from "./shortcuts"
import type {TextRange} from "./syntax"

/** The editor as its own parts see it: the visual surface, the commands, widgets and menus. */
export interface EditorContext {
  readonly view: EditorView
  readonly options: Readonly<EditorOptions>
  /** The renderer for the current syntax options. */
  readonly parser: MarkdownParser
  readonly syntaxOptions: SyntaxOptions
  readonly preferences: Readonly<EditorPreferences>
  readonly theme: string
  readonly shortcutOverrides: ShortcutOverrides
  readonly documentId: string
  /** Rises with every change of the text. */
  readonly revision: number
  readonly documentPlugins: readonly DocumentPlugin[]
  readonly blockFolding: BlockFolding | undefined
  readonly referenceOptions: ReferenceOptions
  readonly mode: EditorMode
  /** Whether an input method is composing, in the text or in an input of a widget, which then says so here. */
  composing: boolean
  readonly destroyed: boolean
  /** The last key press asked to paste plain text. Reading it in the paste handler is up to the clipboard. */
  plainTextPastePending: boolean
  /** Part of the key of every cached measurement and widget: raising it makes all of them stale. */
  visualGeneration: number
  /** The block that the visual mode shows as source because the user asked for it. */
  readonly sourceRange: TextRange | null
  /** Whether the visual surface drags a block or a selection. */
  dragging: boolean

  isReadOnly(): boolean
  /** Whether what was asked for earlier may still go into the text: also while the application takes it over. */
  readonly acceptsResults: boolean
  /** Resolves when no input method composes any more. */
  whenComposed(): Promise<void>
  /**
   * Does work whose result goes into the text. Handing the text over waits for it; a failure is told to the user, and
   * never thrown.
   */
  runHostTask(work: () => Promise<unknown>): Promise<void>
  /** The blocks of a state's text; nothing while they are computed in the background. */
  visualDocument(state: EditorState): MarkdownIndex | undefined
  /** The same for the decorations of lines: while it is computed, the last result at its places in this text. */
  nearestVisualDocument(state: EditorState): MarkdownIndex | undefined
  /** The last completed result, if it is still that of the text. */
  currentVisualDocument(): MarkdownIndex | undefined
  cachedBlocks(text: string): readonly MarkdownBlock[]
  /** Builds the visual mode's decorations anew. */
  refreshVisual(keepCaretVisible?: boolean): void
  finishComposition(): void
  getPlantumlServer(): string
  runCommand(id: string): boolean
  getShortcutBindings(): Record<string, string>

  /** Lets the user choose a file, or a heading of this or another document, and links to it at the caret. */
  insertReference(kind: "file" | "heading"): Promise<void>
  /** Embeds a new file of a document plugin at the caret. Answers whether it did. */
  insertDocumentPlugin(id: string): Promise<boolean>

  /** Replaces a range unless the text in it isn't the expected one any more. Answers whether it did. */
  replaceRange(from: number, to: number, text: string, expected?: string): boolean
  /** Shows a rendered block as source and puts the caret in it. */
  revealSource(from: number, to: number): void
  revealSourceSelection(from: number, to: number): boolean
  jumpToPosition(position: number): void
  /** Goes to a heading or block, given as a link names it: "#Setup", "#Guide#Setup", "#^id". Answers whether there is one. */
  navigateToHeading(target: string): boolean
  getSelectionRange(): {anchor: number; head: number}
  restoreSelectionRange(range: {anchor: number; head: number}): boolean
  focus(): void

  /** The cells of a table that the assistant works on. */
  readonly tableContext: {from: number; cells: readonly GridPosition[]} | null
  /** Offers marked cells to the assistant as what the user has selected; `markdown` is their text. */
  rememberTableSelection(range: TextRange, markdown: string, cells: readonly GridPosition[]): void

  /** A read-only editor for a piece of text inside this one. */
  createReadOnlyPreview(element: HTMLElement, content: string): NestedEditor
  /** The small editor in the empty line below the last block. */
  createTailEditor(element: HTMLElement, onChange: ChangeCallback): NestedEditor
}

export interface NestedEditor extends EditorContext {
  getContent(): Promise<string>
  setContent(content: string): void
  setTheme(theme: string): Promise<void>
  destroy(): void
}

/** An editor as far as somebody needs it: who takes little of it can be read, tried and used elsewhere. */
export type EditorWith<Member extends keyof EditorContext> = Pick<EditorContext, Member>

/** What menus and dialogs need of the editor that they open over. */
export type MenuOwner = EditorWith<"view" | "theme" | "preferences" | "documentId" | "destroyed">

/** An editor that takes text which comes later, such as an address that is asked for. */
export type InsertionTarget = EditorWith<
  "view" | "preferences" | "destroyed" | "acceptsResults" | "whenComposed"
>

/** An editor into which files are pasted and dropped. */
export type FileTarget = InsertionTarget &
  EditorWith<"options" | "mode" | "isReadOnly" | "plainTextPastePending" | "runHostTask">

/** An editor whose text has links, which lead somewhere from where its document lies. */
export type LinkSource = EditorWith<
  | "view"
  | "options"
  | "documentId"
  | "destroyed"
  | "isReadOnly"
  | "preferences"
  | "referenceOptions"
  | "navigateToHeading"
>

/** What diagrams are drawn by. */
export type DrawingStyle = EditorWith<"theme" | "preferences" | "syntaxOptions" | "getPlantumlServer">
