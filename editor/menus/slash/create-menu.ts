/*
 * Puts the slash menu together from recent choices, quick buttons and a list of insertions, and
 * refills it as the filter text changes. What is on offer is settled once, from the locale, the
 * document plugins and the syntax switches. The parts of the menu pass on just a key when
 * something is chosen; it is looked up in the flat list of entries, which therefore has to hold
 * whatever can be chosen.
 */
import {MENU_ICONS} from "../../elements"
import type {DocumentPlugin} from "../../options"
import {editorTexts} from "../../texts"
import {createPart, type FloatingHost} from "../floating"
import {
  quickInsertActions,
  quickOnly,
  type SlashEntry,
  type SlashMenuOption,
  searchText,
  slashOptions,
} from "./entries"
import type {MenuEntry} from "./grid-menu"
import {running} from "./insertions"
import {MultiColumnMenu} from "./multi-column-menu"
import {recentOf, rememberChoice} from "./recent"
import {SingleColumnMenu} from "./single-column-menu"
import {SlashSuggestMenu} from "./slash-suggest-menu"

/**
 * Places of the sections, in the order in which createSlashMenu hands them over; both must change
 * together.
 */
const [recentGroup, quickGroup, insertGroup] = [0, 1, 2]

/** A label that fits a chip: "Logical view · Class diagram" becomes "Class". */
function shortMenuLabel(label: string): string {
  // When nothing follows the last dot, the whole label is used: "Class ·" stays as it is.
  const last = label.split("·").at(-1)!.trim() || label.trim()
  // The ending needs a space before it, so a label that is just "Diagram" isn't emptied.
  return last.replace(/\s+(?:diagram|chart|notation)$/i, "").trim() || label
}

interface SlashMenuSettings {
  host: FloatingHost
  onSelect(entry: SlashEntry): void
  /** The user pressed elsewhere. */
  onClose(): void
  /** Hides what the syntax switches don't allow. */
  isEnabled?(key: string): boolean
  documentPlugins?: readonly DocumentPlugin[]
  locale?: string
}

/** An entry by itself, as the filter shows it. */
type FlatEntry = SlashMenuOption & SlashEntry

/** Every entry by itself: children under their group's name. */
const flatten = (options: readonly SlashMenuOption[]): FlatEntry[] =>
  options.flatMap(({children, ...group}) =>
    children
      ? children.map(child => ({...group, ...child, desc: group.label, shortcut: `/${child.key}`}))
      : (group as FlatEntry),
  )

/** What a menu with these settings offers: its rows, its small buttons, and every entry by itself for the filter. */
function offerOf({isEnabled = () => true, documentPlugins = [], locale = "zh-CN"}: SlashMenuSettings) {
  // Every locale that doesn't begin with "zh" gets English: "de" does, "zh-TW" gets the Chinese
  // texts.
  const isEnglish = !/^zh/i.test(locale)
  const english = editorTexts("en").slash
  const texts = isEnglish ? english : editorTexts("zh-CN").slash
  const plugins: SlashMenuOption = {
    key: "plugins",
    ...texts.plugins,
    shortcut: "",
    svg: MENU_ICONS.codeblock,
    children: documentPlugins.map(({id, label}) => ({
      key: `plugin:${id}`,
      label,
      act: running(editor => editor.insertDocumentPlugin(id)),
    })),
  }
  // Children are filtered before their groups, so that a group that has lost all of them goes too;
  // without document plugins the plugins group vanishes this way. An option with an action has no
  // children at all, and undefined passes the length check.
  const options = [plugins, ...slashOptions(texts, isEnglish)]
    .map(({children, ...group}) => ({...group, children: children?.filter(({key}) => isEnabled(key))}))
    .filter(({key, children}) => isEnabled(key) && children?.length !== 0)
  const quick = quickInsertActions(texts).filter(({key}) => isEnabled(key))
  const entries = flatten(options)
  for (const {key, label, symbol, act} of quick)
    if (!entries.some(entry => entry.key === key))
      entries.push({
        key,
        label,
        symbol,
        act,
        desc: texts.quickInsert,
        shortcut: "",
        svg: MENU_ICONS.codeblock,
      })
  // Made from the unfiltered English options, so that English words find entries in a Chinese
  // menu. Keys that aren't among them, such as those of plugins, have no English label and are
  // searched without one.
  const englishLabels = new Map(flatten(slashOptions(english, true)).map(({key, label}) => [key, label]))
  return {
    texts,
    rows: options.filter(({key}) => !quickOnly.has(key)),
    quick,
    entries,
    // The query must come in lower case, like the text it is compared with. Sorting is stable:
    // rarely meant entries move to the end, and otherwise the menu's order stays.
    find: (query: string) =>
      entries
        .filter(entry => searchText(entry, englishLabels.get(entry.key)).includes(query))
        .toSorted((a, b) => Number(a.isRarelyMeant ?? false) - Number(b.isRarelyMeant ?? false)),
  }
}

const recentChips = (entries: readonly FlatEntry[]) =>
  recentOf(entries).map(({key, label, svg}) => ({
    key,
    label: shortMenuLabel(label),
    title: label,
    icon: svg,
  }))

export function createSlashMenu(settings: SlashMenuSettings): SlashSuggestMenu {
  const {host, onSelect, onClose} = settings
  const {texts, rows, quick, entries, find} = offerOf(settings)
  const recent = new MultiColumnMenu(host.page, {
    colNum: 3,
    data: recentChips(entries),
    className: "qz-slash-recent",
  })
  const quickMenu = new MultiColumnMenu(host.page, {
    colNum: 6,
    data: quick.map(({key, label, symbol = "", icon}) => ({key, label: symbol, title: label, icon})),
    className: "qz-slash-quick-actions",
  })
  const insert = new SingleColumnMenu(host, rows)
  // Expects the key of a single entry. A group's own key, such as "tables", isn't in the flat
  // list, only those of its children are, so the lookup would find nothing for it.
  const select = ({key}: MenuEntry) => {
    rememberChoice(
      key,
      recentOf(entries).map(({key}) => key),
    )
    onSelect(entries.find(entry => entry.key === key)!)
  }
  const menu = new SlashSuggestMenu(
    host,
    [
      {label: texts.recent, subMenu: recent},
      {label: texts.quickInsert, subMenu: quickMenu},
      {label: texts.insert, subMenu: insert},
    ],
    select,
    onClose,
  )
  menu.root.ariaLabel = texts.label
  menu.section(quickGroup).classList.add("qz-slash-quick-section")
  // The list is made before the menu that holds it, so it can learn only now how to place its
  // submenus.
  insert.placeSubmenu = (item, focus) => menu.placeSubmenu(insert, item, focus, texts.back)
  const empty = createPart(host.page, "qz-slash-empty", texts.empty)
  empty.setAttribute("role", "status")
  menu.root.append(empty)

  menu.onFilter = text => {
    const query = text.trim().toLowerCase()
    // Without a query the list shows groups; with one it shows single entries, children included.
    // A text of spaces counts as no query.
    const found = query ? find(query) : rows
    insert.setItems(found)
    // Read again at each filtering, since a choice made meanwhile changes them.
    const chips = recentChips(entries)
    recent.setItems(chips)
    menu.section(recentGroup).hidden = query !== "" || !chips.length
    menu.section(quickGroup).hidden = query !== ""
    menu.section(insertGroup).hidden = !found.length
    empty.hidden = found.length > 0
    // Comes after the sections are filled, as it enters the first item: " Table " starts in the
    // found entries, an empty text in the recent choices, or in the list when there are none.
    menu.enterGroup(query || !chips.length ? insertGroup : recentGroup, {rowIndex: 0, colIndex: 0})
    menu.scrollToTop()
  }
  return menu
}
