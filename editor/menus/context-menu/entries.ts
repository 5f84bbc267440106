/*
 * Builds the lines of the context menu from the place it was opened on. Entries for a picture, a
 * misspelled word, a code block or a table come first and only where they apply; then come
 * formats, paragraph kinds and insertions, and last the clipboard. What is disabled or marked is
 * worked out once, when the menu opens, while each action asks isValid again when it is chosen.
 * Text commands go through editor.runCommand, and clipboard entries through the functions of the
 * clipboard module.
 */
import {changeCodeLanguage} from "../../commands"
import {isCommandEnabled} from "../../markdown"
import {reportError} from "../../report-error"
import {formatShortcut} from "../../shortcuts"
import {dictionaryOf} from "../../spelling"
import {nodeAt, outward} from "../../syntax"
import {fenceLanguageNames, languageIcon} from "../../syntax/languages"
import {type EditorTexts, editorTexts} from "../../texts"
import {isMacPlatform} from "../../visual"
import {copyRenderedImage} from "../../visual/pictures/rendered-image"
import {paste, runClipboardCommand} from "./clipboard"
import {icons} from "./icons"
import type {MenuItem, MenuLine} from "./menu-stack"
import type {MenuPlace} from "./place"
import {wordAt} from "./spelling"
import {tableEntries} from "./table-entries"

const mod = isMacPlatform ? "⌘" : "Ctrl"

interface Command {
  id: string
  label: string
  icon: string
  /**
   * Left undefined for a command that has no state to show; even false makes the entry a radio
   * item.
   */
  isActive?: boolean
  /** The command can do nothing here. */
  isIdle?: boolean
}

/** Commands that a menu runs on the text, with the keys that do the same. */
function commandEntries(
  {editor, isInCode, cell, table}: MenuPlace,
  commands: readonly Command[],
): MenuItem[] {
  // While an input method is composing, a command would change the text under it, so the entries
  // are locked as in a read-only document.
  const isLocked = editor.isReadOnly() || editor.composing
  const keys = editor.getShortcutBindings()
  return commands.map(({id, label, icon, isActive, isIdle}) => {
    // A command without a key gives undefined here, and its entry shows no shortcut.
    const key = keys[id]
    // One reason is enough to disable an entry. In a table cell, "block.table" is locked by its
    // prefix, while "inline.bold" is left to the other conditions.
    return {
      label,
      icon,
      isActive,
      shortcut: key && formatShortcut(key, isMacPlatform),
      isDisabled:
        isLocked ||
        isInCode ||
        isIdle ||
        (cell !== undefined && id.startsWith("block.")) ||
        // HTML has no mark for formulas.
        (table?.model.html === true && id === "inline.math") ||
        !isCommandEnabled(editor.syntaxOptions, id),
      run() {
        editor.runCommand(id)
        // For a place in a cell, the focus is not moved to the main view.
        if (!cell) editor.view.focus()
      },
    }
  })
}

const formats = ({format}: EditorTexts["contextMenu"]): Command[] => [
  {id: "inline.bold", label: format.bold, icon: icons.bold},
  {id: "inline.italic", label: format.italic, icon: icons.italic},
  {id: "inline.underline", label: format.underline, icon: icons.underline},
  {id: "inline.strike", label: format.strike, icon: icons.strike},
  {id: "inline.highlight", label: format.highlight, icon: icons.highlight},
  {id: "inline.code", label: format.code, icon: icons.inlineCode},
  {id: "inline.math", label: format.math, icon: icons.formula},
]

/**
 * More than one entry can be marked: a second-level heading in a quote marks both H2 and the
 * quote. In a bullet list, a task marks the task list alone.
 */
function paragraphs({paragraph}: EditorTexts["contextMenu"], names: ReadonlySet<string>): Command[] {
  // Markdown has two ways to write a heading, and the syntax tree names them apart; either counts.
  const isHeading = (level: number) => names.has(`ATXHeading${level}`) || names.has(`SetextHeading${level}`)
  const levels = [1, 2, 3, 4, 5, 6]
  const containers = ["Blockquote", "BulletList", "OrderedList"]
  // Plain means none of the six levels and none of the three containers, so a paragraph inside a
  // quote is not marked as text.
  const isPlain = !levels.some(isHeading) && !containers.some(name => names.has(name))
  // A task's text is never a heading.
  const isIdle = names.has("Task")
  return [
    {id: "block.paragraph", label: paragraph.text, icon: icons.paragraph, isActive: isPlain, isIdle},
    ...levels.map(level => ({
      id: `block.heading${level}`,
      label: paragraph.headings[level - 1]!,
      icon: `H${level}`,
      isActive: isHeading(level),
      isIdle,
    })),
    {
      id: "block.blockquote",
      label: paragraph.quote,
      icon: icons.quote,
      isActive: names.has("Blockquote"),
    },
    {
      id: "block.bulletList",
      label: paragraph.bulletList,
      icon: icons.bulletList,
      isActive: names.has("BulletList") && !names.has("Task"),
    },
    {
      id: "block.orderedList",
      label: paragraph.orderedList,
      icon: icons.orderedList,
      isActive: names.has("OrderedList"),
    },
    {id: "block.taskList", label: paragraph.taskList, icon: icons.taskList, isActive: names.has("Task")},
  ]
}

const insertions = ({insert}: EditorTexts["contextMenu"]): Command[] => [
  {id: "inline.link", label: insert.link, icon: icons.link},
  {id: "inline.image", label: insert.image, icon: icons.image},
  {id: "block.code", label: insert.code, icon: icons.codeBlock},
  {id: "block.math", label: insert.math, icon: icons.formula},
  {id: "block.table", label: insert.table, icon: icons.table},
]

function imageEntry({target, editor}: MenuPlace, label: string): MenuItem | undefined {
  const frame = target.closest(".qz-image")
  const image = frame?.querySelector("img")
  // naturalWidth is 0 until a picture has loaded, and stays so when it fails; then there is
  // nothing to copy.
  if (!frame || !image?.naturalWidth) return
  const copy = () =>
    copyRenderedImage(image.parentElement!, editor.preferences.locale).catch(error =>
      reportError(editor.view.dom, error),
    )
  return {label, icon: icons.image, run: () => void copy()}
}

function spellingEntry({editor, x, y}: MenuPlace, texts: EditorTexts["contextMenu"]): MenuItem | undefined {
  // With spellcheck off there is no dictionary, thus no word and no entry.
  const dictionary = editor.preferences.spellcheck ? dictionaryOf() : undefined
  const word = dictionary && wordAt(editor.view.dom.ownerDocument, x, y)
  if (!word || !dictionary.isMisspelled(word)) return
  const add = async () => {
    try {
      // The word has to be in the list before the view is updated, or the new look would still
      // find it misspelled.
      await dictionary.addToWhitelist(word)
      // Looks at all words anew.
      editor.view.dispatch({})
    } catch (error) {
      reportError(editor.view.dom, error)
    }
  }
  return {label: texts.addWord.replace("{word}", word), icon: icons.spelling, run: () => void add()}
}

/**
 * Gives fenced code a submenu of languages, with the present one marked. Other code has no fence
 * to write a name on, so it gets no entry.
 */
function languageEntry({editor, code, isValid}: MenuPlace, label: string): MenuItem | undefined {
  if (!code?.fenced) return
  // A fence without a name is shown, and marked in the list, as "text".
  const language = code.language || "text"
  const isDisabled = editor.isReadOnly() || editor.composing
  const choose = (name: string) => {
    // Works on the state at the time of the choice, not on the one the menu was opened with.
    const change = isValid() && changeCodeLanguage(editor.view.state, code, name)
    if (change) editor.replaceRange(change.from, change.to, change.insert)
  }
  return {
    label: label + language,
    icon: languageIcon(language),
    children: fenceLanguageNames.map(name => ({
      label: name,
      icon: languageIcon(name),
      isActive: name === language,
      isDisabled,
      run: () => choose(name),
    })),
  }
}

/** Everything that a context menu offers for a place. */
export function menuEntries(place: MenuPlace): MenuLine[] {
  const {editor, table, hasSelection, isValid} = place
  const texts = editorTexts(editor.preferences.locale)
  const own = texts.contextMenu
  const isReadOnly = editor.isReadOnly()
  const hasCells = table?.selection.isRange ?? false
  const {state} = editor.view
  // Holds the names of the syntax nodes found from the selection's head outward, so that a
  // heading, a list and a quote around it can all be seen in one set.
  const names = new Set([...outward(nodeAt(state, state.selection.main.head, 1))].map(({name}) => name))
  // Each of these is undefined where it doesn't apply.
  const special = [
    imageEntry(place, own.copyImage),
    spellingEntry(place, own),
    languageEntry(place, own.language),
    table && {label: own.tableActions, icon: icons.table, children: tableEntries(table, texts)},
  ]
  // The closing separator belongs to this group, so leaving the group out leaves no double line.
  const textEntries: MenuLine[] = [
    {label: own.format.title, icon: icons.format, children: commandEntries(place, formats(own))},
    {
      label: own.paragraph.title,
      icon: icons.paragraph,
      children: commandEntries(place, paragraphs(own, names)),
    },
    {label: own.insert.title, icon: icons.insert, children: commandEntries(place, insertions(own))},
    "separator",
  ]
  // Every special entry brings its own separator: a picture and a table give picture, line, table,
  // line, and then the text entries.
  const lines: MenuLine[] = [
    ...special.flatMap(entry => (entry ? [entry, "separator" as const] : [])),
    // Of several selected cells none is open for text.
    ...(hasCells ? [] : textEntries),
    {
      label: own.cut,
      icon: icons.cut,
      shortcut: `${mod} + X`,
      isDisabled: !(hasSelection || hasCells) || isReadOnly || editor.composing,
      run: () => runClipboardCommand(editor, "cut"),
    },
    {
      label: own.copy,
      icon: icons.copy,
      shortcut: `${mod} + C`,
      isDisabled: !(hasSelection || hasCells),
      // Copying changes nothing, so unlike cutting it stays open in a read-only document.
      run: () => runClipboardCommand(editor, "copy"),
    },
    {
      label: own.paste,
      icon: icons.paste,
      shortcut: `${mod} + V`,
      isDisabled: isReadOnly,
      // isValid goes along because the clipboard is read asynchronously: the document may change
      // between the choice and the insertion.
      run: () => void paste(editor, false, isValid),
    },
    {
      label: own.pastePlain,
      icon: icons.pastePlain,
      shortcut: `${mod} + Shift + V`,
      isDisabled: isReadOnly,
      // With true, the clipboard's items are not read at all, only its plain text.
      run: () => void paste(editor, true, isValid),
    },
  ]
  // Wraps the top entries; whileValid goes down into the submenus by itself.
  return lines.map(line => (line === "separator" ? line : whileValid(line, isValid)))
}

/** What an entry does is done to the document that the menu was opened on, or not at all. */
const whileValid = (item: MenuItem, isValid: () => boolean): MenuItem => ({
  ...item,
  children: item.children?.map(line => (line === "separator" ? line : whileValid(line, isValid))),
  run: item.run && (() => isValid() && item.run!()),
})
