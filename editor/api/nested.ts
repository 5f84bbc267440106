import type {EditorContext} from "../context"
import {askingNobody} from "../markdown"
import type {ChangeCallback, EditorOptions} from "../options"

/** What an editor is for that stands in another one. */
export interface NestedRole {
  /** Never counts as the editor that the user works in. */
  auxiliary?: boolean
  /** The small editor in the empty line below the last block. */
  tailEditor?: boolean
  /** Shows what somebody proposes, and fetches nothing for it. */
  asksNobody?: boolean
}

type Nested = [EditorOptions, NestedRole]

/** A piece of text as the editor around it would show it. */
export function readOnlyPreview(editor: EditorContext, element: HTMLElement, content: string): Nested {
  const {theme, referenceOptions, documentPlugins} = editor
  const syntaxOptions = askingNobody(editor.syntaxOptions, content)
  const preferences = {...editor.preferences, syntaxOptions, autocompletion: false}
  return [
    {element, content, readOnly: true, theme, preferences, referenceOptions, documentPlugins},
    {auxiliary: true, asksNobody: true},
  ]
}

/** The empty line below the last block of the editor around it. */
export function tailLine(editor: EditorContext, element: HTMLElement, onChange: ChangeCallback): Nested {
  const {options, preferences, theme, documentPlugins, shortcutOverrides} = editor
  return [
    {
      ...options,
      element,
      content: "",
      mode: "visual",
      readOnly: false,
      preferences,
      theme,
      documentPlugins,
      shortcutOverrides,
      onChange,
      onChangeSet: undefined,
    },
    {auxiliary: true, tailEditor: true},
  ]
}
