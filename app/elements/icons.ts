/** The workbench's one icon set: line icons on a 24-unit grid, drawn in the colour of the text around them. */

import appWindow from "lucide-static/icons/app-window.svg?raw"
import arrowDown from "lucide-static/icons/arrow-down.svg?raw"
import switchFolder from "lucide-static/icons/arrow-left-right.svg?raw"
import arrowRight from "lucide-static/icons/arrow-right.svg?raw"
import arrowUp from "lucide-static/icons/arrow-up.svg?raw"
import leave from "lucide-static/icons/arrow-up-right.svg?raw"
import bug from "lucide-static/icons/bug.svg?raw"
import check from "lucide-static/icons/check.svg?raw"
import chevronDown from "lucide-static/icons/chevron-down.svg?raw"
import chevronRight from "lucide-static/icons/chevron-right.svg?raw"
import foldFolders from "lucide-static/icons/chevrons-down-up.svg?raw"
import error from "lucide-static/icons/circle-alert.svg?raw"
import success from "lucide-static/icons/circle-check.svg?raw"
import source from "lucide-static/icons/code-xml.svg?raw"
import columns from "lucide-static/icons/columns-2.svg?raw"
import copy from "lucide-static/icons/copy.svg?raw"
import more from "lucide-static/icons/ellipsis.svg?raw"
import filePlus from "lucide-static/icons/file-plus.svg?raw"
import file from "lucide-static/icons/files.svg?raw"
import folderOpen from "lucide-static/icons/folder-open.svg?raw"
import folderPlus from "lucide-static/icons/folder-plus.svg?raw"
import globe from "lucide-static/icons/globe.svg?raw"
import info from "lucide-static/icons/info.svg?raw"
import keyboard from "lucide-static/icons/keyboard.svg?raw"
import list from "lucide-static/icons/list.svg?raw"
import numbers from "lucide-static/icons/list-ordered.svg?raw"
import mail from "lucide-static/icons/mail.svg?raw"
import expand from "lucide-static/icons/maximize-2.svg?raw"
import newChat from "lucide-static/icons/message-square-plus.svg?raw"
import chat from "lucide-static/icons/messages-square.svg?raw"
import shrink from "lucide-static/icons/minimize-2.svg?raw"
import minus from "lucide-static/icons/minus.svg?raw"
import packagePlus from "lucide-static/icons/package-plus.svg?raw"
import themes from "lucide-static/icons/palette.svg?raw"
import panelLeft from "lucide-static/icons/panel-left.svg?raw"
import panelRight from "lucide-static/icons/panel-right.svg?raw"
import attach from "lucide-static/icons/paperclip.svg?raw"
import pen from "lucide-static/icons/pen-line.svg?raw"
import pin from "lucide-static/icons/pin.svg?raw"
import plus from "lucide-static/icons/plus.svg?raw"
import plugins from "lucide-static/icons/puzzle.svg?raw"
import refresh from "lucide-static/icons/refresh-cw.svg?raw"
import replace from "lucide-static/icons/replace.svg?raw"
import replaceAll from "lucide-static/icons/replace-all.svg?raw"
import search from "lucide-static/icons/search.svg?raw"
import settings from "lucide-static/icons/settings.svg?raw"
import sliders from "lucide-static/icons/sliders-horizontal.svg?raw"
import maximise from "lucide-static/icons/square.svg?raw"
import quote from "lucide-static/icons/text-quote.svg?raw"
import warning from "lucide-static/icons/triangle-alert.svg?raw"
import undo from "lucide-static/icons/undo-2.svg?raw"
import graph from "lucide-static/icons/waypoints.svg?raw"
import close from "lucide-static/icons/x.svg?raw"

/**
 * Each value is the whole text of an SVG file, because the ?raw suffix makes Vite import the
 * source as a string. The keys name the use rather than the picture: maximise is a square, leave
 * an arrow to the upper right. Another picture therefore needs only another import path, while
 * renaming a key affects whoever reads it. Lucide's root tag carries fill="none" and
 * stroke="currentColor". iconMarkup drops its width and height but keeps that fill, so it adds no
 * fill of its own, and the lines take the text's colour without their shapes being filled in.
 */
export const icons = {
  appWindow,
  bug,
  arrowDown,
  arrowRight,
  arrowUp,
  attach,
  chat,
  check,
  chevronDown,
  chevronRight,
  close,
  columns,
  copy,
  error,
  expand,
  file,
  filePlus,
  foldFolders,
  folderOpen,
  folderPlus,
  globe,
  graph,
  info,
  keyboard,
  leave,
  mail,
  list,
  maximise,
  minus,
  more,
  newChat,
  numbers,
  panelLeft,
  panelRight,
  packagePlus,
  pen,
  pin,
  plugins,
  plus,
  quote,
  refresh,
  replaceAll,
  replace,
  search,
  settings,
  shrink,
  sliders,
  source,
  success,
  switchFolder,
  themes,
  undo,
  warning,
}
