/*
 * Turns a language name or file extension into SVG markup. Names are normalized, then plain text
 * and Markdown get icons drawn here, and others go through the tables of icon names to a drawing
 * of the bundled set. `keyedIcon` puts the licence into such a drawing and caches the result.
 * `languageIcon` falls back to a general code icon, whereas `hasLanguageIcon` reports whether a
 * specific one was found.
 */
import license from "../../../node_modules/material-icon-theme/LICENSE?raw"
import {isMarkdownFile} from "../../../packages/core"
import {iconOfExtension, iconOfLanguage} from "./icon-names"

/**
 * The pattern has to be a literal, because the bundler resolves it while building. A drawing that
 * isn't listed here is not found later, even if the set has it.
 */
const drawings = import.meta.glob<string>(
  "../../../node_modules/material-icon-theme/icons/{python,javascript,typescript,react,react_ts,java,c,cpp,csharp,go,rust,ruby,php,html,css,sass,less,json,yaml,xml,vue,svelte,swift,kotlin,dart,lua,r,console,powershell,docker,git,pascal,perl,clojure,elixir,erlang,haskell,scala,julia,tex,graphql,toml,mermaid,ocaml,fsharp,groovy,fortran,assembly,coffee,makefile,nginx,settings,table,diff,proto,webassembly,solidity,zig,database,matlab,uml,audio,abc,cmake,objective-c}.svg",
  {eager: true, query: "?raw", import: "default"},
)

/** Icons that the set has under another name, or that a related one stands in for. */
const drawingOf: Record<string, string> = {
  csv: "table",
  protobuf: "proto",
  wasm: "webassembly",
  music: "audio",
  graphviz: "uml",
  chart: "mermaid",
}

/**
 * Two hyphens in a row aren't allowed inside an XML comment, so they become a dash.
 */
const notice = `<!-- ${license.trim().replaceAll("--", "—")} -->`

const outline = (viewBox: string, body: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${viewBox}" fill="none" stroke="currentColor" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round">${body}</svg>`

const page = '<path d="M14 3H6v18h12V7z"/><path d="M14 3v4h4"/>'

export const codeIcon = outline(
  "0 0 24 24",
  '<path d="M6 3h12v18H6z"/><path d="m10.5 9.5-2.5 2.5 2.5 2.5M13.5 9.5 16 12l-2.5 2.5"/>',
)
export const textIcon = outline("0 0 24 24", `${page}<path d="M9 12h6M9 16h4"/>`)
export const logIcon = outline(
  "0 0 24 24",
  `${page}<path d="M11.5 11H15M11.5 14H15M11.5 17H15M9 11h.01M9 14h.01M9 17h.01"/>`,
)
const markdownIcon =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1024 1024"><path fill="#564a9c" d="M96 224h832a64 64 0 0 1 64 64v448a64 64 0 0 1-64 64H96a64 64 0 0 1-64-64V288a64 64 0 0 1 64-64zm80 432h96V488l96 112 96-112v168h96V368h-96l-96 112-96-112h-96zm576 0 128-144h-80V368h-96v144h-80z"/></svg>'

const cache = new Map<string, string>()

/** An icon of the set, with the set's licence inside. */
export function keyedIcon(name: string): string | undefined {
  const known = cache.get(name)
  if (known) return known
  const file = `../../../node_modules/material-icon-theme/icons/${drawingOf[name] ?? name}.svg`
  // Replaces only the first ">", which puts the notice right behind the opening tag. Without a
  // drawing the result stays undefined and isn't cached.
  const icon = drawings[file]?.replace(">", `>${notice}`)
  if (icon) cache.set(name, icon)
  return icon
}

/** The form in which language names are compared. */
export const normalizeLanguageId = (text: string) =>
  text
    .trim()
    .toLowerCase()
    .replace(/^language-/, "")
    .replace(/^\./, "")

function findLanguageIcon(text: string): string | undefined {
  // " Language-PY " and ".py" both become "py".
  const name = normalizeLanguageId(text)
  if (name === "plaintext" || name === "text") return textIcon
  if (isMarkdownFile(`.${name}`)) return markdownIcon
  const icon = iconOfLanguage.get(name) ?? iconOfExtension.get(name)
  // A name whose icon has no bundled drawing counts as having none.
  return icon && keyedIcon(icon)
}

export const languageIcon = (text: string) => findLanguageIcon(text) ?? codeIcon
/**
 * Asks the inner search, since `languageIcon` always returns something.
 */
export const hasLanguageIcon = (text: string) => findLanguageIcon(text) !== undefined
