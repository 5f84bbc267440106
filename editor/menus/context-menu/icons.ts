/*
 * Gathers the menu's icons under names for their use, each as a string of SVG markup, since the
 * ?raw suffix imports a file's text instead of its address.
 */
import bold from "lucide-static/icons/bold.svg?raw"
import paste from "lucide-static/icons/clipboard.svg?raw"
import pastePlain from "lucide-static/icons/clipboard-type.svg?raw"
import inlineCode from "lucide-static/icons/code.svg?raw"
import copy from "lucide-static/icons/copy.svg?raw"
import highlight from "lucide-static/icons/highlighter.svg?raw"
import image from "lucide-static/icons/image.svg?raw"
import italic from "lucide-static/icons/italic.svg?raw"
import link from "lucide-static/icons/link.svg?raw"
import bulletList from "lucide-static/icons/list.svg?raw"
import orderedList from "lucide-static/icons/list-ordered.svg?raw"
import taskList from "lucide-static/icons/list-todo.svg?raw"
import paragraph from "lucide-static/icons/pilcrow.svg?raw"
import insert from "lucide-static/icons/plus.svg?raw"
import cut from "lucide-static/icons/scissors.svg?raw"
import formula from "lucide-static/icons/sigma.svg?raw"
import spelling from "lucide-static/icons/spell-check.svg?raw"
import codeBlock from "lucide-static/icons/square-code.svg?raw"
import strike from "lucide-static/icons/strikethrough.svg?raw"
import table from "lucide-static/icons/table.svg?raw"
import quote from "lucide-static/icons/text-quote.svg?raw"
import format from "lucide-static/icons/type.svg?raw"
import underline from "lucide-static/icons/underline.svg?raw"

/**
 * createItem takes an icon that starts with "<" for markup and sets it as innerHTML; other
 * strings, such as "H1", are shown as letters. A value here therefore has to be whole SVG markup.
 * The keys name the use and not the drawing: paragraph is a pilcrow, formula a sigma.
 */
export const icons = {
  bold,
  bulletList,
  codeBlock,
  copy,
  cut,
  format,
  formula,
  highlight,
  image,
  inlineCode,
  insert,
  italic,
  link,
  orderedList,
  paragraph,
  paste,
  pastePlain,
  quote,
  spelling,
  strike,
  table,
  taskList,
  underline,
}
