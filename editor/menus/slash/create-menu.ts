import {MENU_ICONS} from "../../elements"
import type {DocumentPlugin} from "../../options"
import {editorTexts} from "../../texts"
import {createPart, type FloatingHost} from "../floating"
import {isPlantuml, quickInsertActions, quickOnly, searchText, slashOptions} from "./entries"
import type {MenuEntry} from "./grid-menu"
import {MultiColumnMenu} from "./multi-column-menu"
import {recentOf, rememberChoice} from "./recent"
import {SingleColumnMenu, type SlashMenuOption} from "./single-column-menu"
import {SlashSuggestMenu} from "./slash-suggest-menu"

const [recentGroup, quickGroup, insertGroup] = [0, 1, 2]

/** A label that fits a chip: "Logical view · Class diagram" becomes "Class". */
export function shortMenuLabel(label: string): string {
  const last = label.split("·").at(-1)!.trim() || label.trim()
  return last.replace(/\s+(?:diagram|chart|notation)$/i, "").trim() || label
}

export interface SlashMenuSettings {
  host: FloatingHost
  onSelect(entry: MenuEntry): void
  /** The user pressed elsewhere. */
  onClose(): void
  /** Hides what the syntax switches don't allow. */
  isEnabled?(key: string): boolean
  documentPlugins?: readonly DocumentPlugin[]
  locale?: string
}

/** Every entry by itself: children under their group's name. */
function flatten(options: readonly SlashMenuOption[]): SlashMenuOption[] {
  return options.flatMap(group =>
    group.children.length
      ? group.children.map(child => ({
          ...group,
          ...child,
          children: [],
          desc: group.label,
          shortcut: `/${child.key}`,
        }))
      : group,
  )
}

export function createSlashMenu({
  host,
  onSelect,
  onClose,
  isEnabled = () => true,
  documentPlugins = [],
  locale = "zh-CN",
}: SlashMenuSettings): SlashSuggestMenu {
  const isEnglish = !/^zh/i.test(locale)
  const english = editorTexts("en").slash
  const texts = isEnglish ? english : editorTexts("zh-CN").slash
  const pluginGroup: SlashMenuOption = {
    key: "plugins",
    ...texts.plugins,
    shortcut: "",
    svg: MENU_ICONS.codeblock,
    children: documentPlugins.map(({id, label}) => ({key: `plugin:${id}`, label})),
  }
  const options = [
    ...(documentPlugins.length ? [pluginGroup] : []),
    ...slashOptions(texts, isEnglish, isEnabled),
  ]
  const quick = quickInsertActions(texts).filter(({key}) => isEnabled(key))
  const entries = flatten(options)
  for (const {key, label} of quick)
    if (!entries.some(entry => entry.key === key))
      entries.push({
        key,
        label,
        desc: texts.quickInsert,
        shortcut: "",
        svg: MENU_ICONS.codeblock,
        children: [],
      })
  const rows = options.filter(({key}) => !quickOnly.has(key))

  const recentChips = () =>
    recentOf(entries).map(({key, label, svg}) => ({
      key,
      label: shortMenuLabel(label),
      title: label,
      icon: svg,
    }))
  const recent = new MultiColumnMenu(host.page, {
    colNum: 3,
    data: recentChips(),
    className: "qz-slash-recent",
  })
  const quickMenu = new MultiColumnMenu(host.page, {
    colNum: 6,
    data: quick.map(({key, label, symbol = "", icon}) => ({key, label: symbol, title: label, icon})),
    className: "qz-slash-quick-actions",
  })
  const insert = new SingleColumnMenu(host, rows)
  const select = (entry: MenuEntry) => {
    rememberChoice(
      entry.key,
      recentOf(entries).map(({key}) => key),
    )
    onSelect(entry)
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
  insert.placeSubmenu = (item, focus) => menu.placeSubmenu(insert, item, focus, texts.back)
  const empty = createPart(host.page, "qz-slash-empty", texts.empty)
  empty.setAttribute("role", "status")
  menu.root.append(empty)

  menu.onFilter = text => {
    const query = text.trim().toLowerCase()
    const matching = entries.filter(entry => searchText(entry, english).includes(query))
    const others = matching.filter(({key}) => !isPlantuml(key))
    const found = query ? [...others, ...matching.filter(({key}) => isPlantuml(key))] : rows
    insert.setItems(found)
    const chips = recentChips()
    recent.setItems(chips)
    menu.section(recentGroup).hidden = query !== "" || !chips.length
    menu.section(quickGroup).hidden = query !== ""
    menu.section(insertGroup).hidden = !found.length
    empty.hidden = found.length > 0
    menu.enterGroup(query || !chips.length ? insertGroup : recentGroup, {rowIndex: 0, colIndex: 0})
    menu.scrollToTop()
  }
  return menu
}
