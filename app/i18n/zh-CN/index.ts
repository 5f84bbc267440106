/*
 * Joins the Chinese tables into one object of the same shape as the English catalogue, in which t
 * looks up dotted keys.
 */
import type {en} from "../en"
import type {Texts} from "../texts"
import {actions} from "./actions"
import {controls} from "./controls"
import {documents} from "./documents"
import {editing} from "./editing"
import {feedback} from "./feedback"
import {fileTree} from "./file-tree"
import {find} from "./find"
import {links} from "./links"
import {common, menu} from "./menu"
import {online} from "./online"
import {plugins} from "./plugins"
import {preferences} from "./preferences"
import {screens} from "./screens"
import {search} from "./search"
import {shortcuts} from "./shortcuts"
import {syntax} from "./syntax"
import {tabs} from "./tabs"
import {themes} from "./themes"
import {updates} from "./updates"
import {workspace} from "./workspace"

/**
 * The tables spread into "ui" share one level: where two hold the same key, the later one wins
 * without a type error. The shortcuts stay nested, which gives "ui.shortcuts.inline_bold".
 */
export const zhCN: Texts<typeof en> = {
  common,
  controls,
  menu,
  online,
  screens,
  themes,
  ui: {
    ...actions,
    ...documents,
    ...editing,
    ...feedback,
    ...fileTree,
    ...find,
    ...links,
    ...plugins,
    ...preferences,
    ...search,
    ...syntax,
    ...tabs,
    ...updates,
    ...workspace,
    shortcuts,
  },
}
