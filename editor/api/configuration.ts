/*
 * Builds the extensions that follow the editor's settings and keeps them in one compartment, so
 * that a changed setting replaces them together. A new state takes them from the extension getter;
 * later the effect of the reconfigured getter has to be dispatched to it. Both read the settings
 * at the moment of the call, so these must be changed first. The language and the fact that
 * completion was installed are remembered between builds. A theme alone needs no build, since its
 * attributes are read through a function.
 */
import {autocompletion, type Completion} from "@codemirror/autocomplete"
import {Compartment, EditorState, type Extension, Prec} from "@codemirror/state"
import {
  EditorView,
  highlightActiveLine,
  highlightActiveLineGutter,
  keymap,
  lineNumbers,
} from "@codemirror/view"
import {
  codeShortcutGuard,
  formatShortcutKeymap,
  frameworkKeys,
  frameworkMoves,
  shiftedSignKeys,
  sourceModeKeys,
  tableScope,
} from "../commands"
import type {EditorWith} from "../context"
import {iconMarkup} from "../elements"
import type {SyntaxOptions} from "../markdown"
import {isDarkDocumentTheme} from "../markdown/document-theme"
import {misspelledWords} from "../spelling"
import {
  draftFence,
  isFrontMatterTyping,
  markdownHighlighting,
  markdownLanguage,
  sourceHighlightStyle,
  syntaxOptionsFacet,
  visualModeFacet,
} from "../syntax"
import {codeTokenHighlightStyle, findFenceLanguage, languageIcon} from "../syntax/languages"
import {editorTexts} from "../texts"

/** What the extensions follow. */
type Settings = EditorWith<
  | "view"
  | "options"
  | "mode"
  | "theme"
  | "preferences"
  | "syntaxOptions"
  | "shortcutOverrides"
  | "isReadOnly"
  | "runCommand"
>

/** The icons of languages behind an opening fence. */
const languageIcons = {
  position: 20,
  // Completions of other types get null, which adds nothing to their row.
  render({type, label}: Completion) {
    if (type !== "language") return null
    const icon = document.createElement("span")
    icon.className = "qz-completion-icon"
    icon.innerHTML = iconMarkup(languageIcon(label), true)
    return icon
  },
}

/** The extensions that depend on mode, theme, preferences and the like, in a slot that is filled anew when one changes. */
export class EditorConfiguration {
  /**
   * The effect of reconfiguring works only on a state that already holds this slot.
   */
  private readonly slot = new Compartment()
  /**
   * Kept with the options it was made for, so that builds with the same options object can share
   * it.
   */
  private language?: {options: SyntaxOptions; extension: Extension}
  private completionInstalled = false
  /** Of the page's root. */
  private themeAttributes: Record<string, string> = {}

  constructor(
    private readonly editor: Settings,
    private readonly isTail: boolean,
  ) {}

  get extension(): Extension {
    return this.slot.of(this.build())
  }

  get reconfigured() {
    return this.slot.reconfigure(this.build())
  }

  /**
   * Takes the editor's theme over. It only colours the page: its next update puts the theme there, and nothing has to be
   * built anew.
   */
  followTheme() {
    const {theme, options} = this.editor
    // The object is replaced, not changed in place; the function given to the editor's attributes
    // looks the field up again at each update.
    this.themeAttributes = {
      class: isDarkDocumentTheme(theme, options.element) ? "qz-dark" : "qz-light",
      "data-document-theme": theme,
      "data-document-style-api": "1",
    }
  }

  private build(): Extension {
    const {editor} = this
    const {syntaxOptions} = editor
    const readOnly = editor.isReadOnly()
    const isSource = editor.mode === "source"
    // Without this the first view would find the empty starting attributes and show no theme
    // class.
    this.followTheme()
    return [
      EditorState.readOnly.of(readOnly),
      EditorView.editable.of(!readOnly),
      visualModeFacet.of(!isSource),
      syntaxOptionsFacet.of(syntaxOptions),
      this.completion(readOnly),
      isSource
        ? [
            editor.preferences.sourceLineNumbers === false ? [] : lineNumbers(),
            highlightActiveLineGutter(),
            highlightActiveLine(),
          ]
        : [],
      this.attributes(readOnly),
      editor.preferences.spellcheck && !readOnly ? misspelledWords() : [],
      this.markdown(syntaxOptions),
      markdownHighlighting([codeTokenHighlightStyle, ...(isSource ? [sourceHighlightStyle] : [])]),
      this.keymaps(syntaxOptions),
    ]
  }

  /** Once installed it stays, though without sources, since installing it anew costs its state. */
  private completion(readOnly: boolean): Extension {
    // A preference that is not set counts as on; only an explicit false or a read-only editor
    // turns completion off.
    const active = !readOnly && this.editor.preferences.autocompletion !== false
    // This never returns to false. An editor that starts read-only gets no completion at all; one
    // that becomes read-only later keeps the extension with an empty list of sources.
    this.completionInstalled ||= active
    if (!this.completionInstalled) return []
    return autocompletion({
      activateOnTyping: active,
      interactionDelay: 0,
      // Which one Enter takes is up to what is completed: see the completions.
      selectOnOpen: false,
      activateOnTypingDelay: 5,
      addToOptions: [languageIcons],
      optionClass: ({type}) => (type === "file" ? "qz-reference-file-completion" : ""),
      ...(!active && {override: []}),
    })
  }

  private keymaps(syntaxOptions: SyntaxOptions): Extension {
    const {editor} = this
    const {shortcutOverrides} = editor
    // The bindings are used twice below: to derive the keys for shifted signs, and as a keymap of
    // their own. Both have the highest precedence, so they are asked before the framework's keys.
    const format = formatShortcutKeymap(shortcutOverrides, syntaxOptions, id => editor.runCommand(id))
    // A scope is a list of names divided by blanks, so the format shortcuts also answer when keys
    // are run for the table scope.
    return [
      Prec.highest(shiftedSignKeys(format)),
      Prec.highest(keymap.of(format.map(binding => ({...binding, scope: `editor ${tableScope}`})))),
      keymap.of(codeShortcutGuard(shortcutOverrides)),
      editor.mode === "source"
        ? [Prec.high(keymap.of(sourceModeKeys)), keymap.of(frameworkKeys)]
        : keymap.of(frameworkMoves),
    ]
  }

  private markdown(options: SyntaxOptions): Extension {
    // What is half typed in the visual mode is hidden from the parser, and must be read anew outside of it.
    const state = this.editor.view?.state
    // The first build may come before there is a view; then no text can be hidden yet.
    const hidesText = state && (draftFence(state) !== undefined || isFrontMatterTyping(state))
    // Options are compared by identity: an equal but new object makes a new language, and with it
    // a new parse. In source mode, hidden text forces the same even when the options have stayed.
    if (this.language?.options !== options || (hidesText && this.editor.mode === "source"))
      this.language = {options, extension: markdownLanguage(options, findFenceLanguage)}
    return this.language.extension
  }

  private attributes(readOnly: boolean): Extension {
    const {mode, preferences} = this.editor
    const texts = editorTexts(preferences.locale).surface
    // Like completion and line numbers, this is on unless the preference is exactly false.
    const strikesTasks = preferences.completedTaskStrikethrough !== false
    const rootClass = this.isTail
      ? "qz-tail-editor"
      : `qz-cmeditor markdown-body${strikesTasks ? " qz-completed-strike" : ""}`
    // Content that cannot be edited takes no focus by itself, so a read-only text gets a tabindex
    // to stay within reach of the keyboard. The placeholder is quoted as JSON because the style
    // needs it as a string. The framework joins classes from several sources, so the theme's class
    // adds to the root class; the tail gets no theme attributes.
    return [
      EditorView.contentAttributes.of({
        spellcheck: String(preferences.spellcheck === true),
        lang: preferences.locale ?? "zh-CN",
        "aria-label": this.isTail ? texts.tail : texts.editor,
        ...(readOnly && {tabindex: "0", "aria-readonly": "true"}),
        ...(this.isTail && {class: "qz-virtual-tail-input"}),
      }),
      EditorView.editorAttributes.of({
        class: rootClass,
        "data-qz-mode": mode,
        style: `--qz-placeholder: ${JSON.stringify(texts.placeholder)}`,
      }),
      this.isTail ? [] : EditorView.editorAttributes.of(() => this.themeAttributes),
    ]
  }
}
