import documentStyle from "../../../editor/preview/document.css?inline"
import {DOCUMENT_STYLE_API_CSS, THEME_DOCUMENT_CSS} from "../../../editor/themes"
import {
  baseName,
  decodeAddress,
  encodeAddress,
  errorMessage,
  fileAddress,
  hasScheme,
  imageTypeForPath,
  isLocalReference,
  resolveFileReference,
  splitAddress,
} from "../../../packages/core"
import fonts from "../../elements/look/fonts.css?inline"
import {t} from "../../i18n"
import {dataUrl} from "../../services"
import {adaptContent} from "./adapt-content"
import {colourCode} from "./colour-code"
import {createFileFinder, type FindFile, readPicture} from "./exported-files"
import {formulaStyle} from "./formula-style"
import pageStyle from "./page.css?inline"
import {themeStyle} from "./theme-style"

const isOnTheWeb = (address: string) => hasScheme(address) && !/^(?:file|blob|[a-z]):/i.test(address)

/** Read from a disk, a page would take an address without its kind for that of a file on another machine. */
const fullAddress = (written: string) => written.trim().replace(/^\/\/(?!\/)/, "https://")

async function embedPicture(
  source: string,
  documentPath: string,
  findFile: FindFile,
): Promise<string | undefined> {
  const picture = source.startsWith("blob:")
    ? await (await fetch(source)).blob()
    : await readPicture(documentPath, source, findFile)
  return picture && dataUrl(picture)
}

/** What a page can't hold stays where it is; its reader may go there. */
function linkInstead(image: HTMLImageElement, source: string) {
  const name = image.alt || baseName(decodeAddress(source))
  if (image.closest("a")) return image.replaceWith(name)
  const link = image.ownerDocument.createElement("a")
  link.setAttribute("href", source)
  link.textContent = name
  image.replaceWith(link)
}

/** Leads wiki links to the files that they mean in the workspace, and shows pictures where they are embedded. */
async function resolveWikiLinks(page: Document, findFile: FindFile) {
  for (const link of page.querySelectorAll<HTMLElement>("a[data-wiki-path]")) {
    const {wikiPath = "", wikiWidth, wikiHeight} = link.dataset
    if (wikiPath.startsWith("#")) continue
    const {path, fragment} = await findFile(wikiPath, "wiki")
    if (path === undefined) continue
    const address = fileAddress(path)
    if (!link.matches(".qz-wiki-embedded-link") || !imageTypeForPath(path)) {
      link.setAttribute("href", address + (fragment === undefined ? "" : `#${encodeAddress(fragment)}`))
      continue
    }
    const image = page.createElement("img")
    image.alt = link.textContent
    image.setAttribute("src", address)
    if (wikiWidth) image.width = Number(wikiWidth)
    if (wikiHeight) image.height = Number(wikiHeight)
    link.replaceWith(image)
  }
}

/** Puts the pictures of this computer into the page. Each file is read once. */
async function embedImages(page: Document, documentPath: string, findFile: FindFile) {
  const images = new Map<string, Promise<string | undefined>>()
  // Other looks of a picture, for which the page would search beside itself
  for (const source of page.querySelectorAll("source[srcset]"))
    if (isLocalReference(source.getAttribute("srcset")!)) source.remove()
  for (const image of page.querySelectorAll<HTMLImageElement>("img[src]")) {
    const source = fullAddress(image.getAttribute("src")!)
    image.setAttribute("src", source)
    if (!source || isOnTheWeb(source)) continue
    let reading = images.get(source)
    if (!reading) {
      reading = embedPicture(source, documentPath, findFile)
      images.set(source, reading)
    }
    const address = await reading.catch(error => {
      throw new Error(
        t("ui.export_image_failed", {image: decodeAddress(source), reason: errorMessage(error)}),
      )
    })
    if (address === undefined) {
      linkInstead(image, source)
      continue
    }
    image.src = address
    image.removeAttribute("srcset")
    image.loading = "eager"
  }
}

/** Links to files lead to their full addresses: the page may lie elsewhere. */
async function completeLinks(page: Document, documentPath: string, findFile: FindFile) {
  const complete = async (link: Element) => {
    const address = fullAddress(link.getAttribute("href")!)
    link.setAttribute("href", address)
    if (!address || address.startsWith("#") || isOnTheWeb(address)) return
    const {fragment} = splitAddress(address)
    const anchor = fragment === undefined ? "" : `#${fragment}`
    try {
      const {path = resolveFileReference(documentPath, address)} = await findFile(address)
      link.setAttribute("href", fileAddress(path) + anchor)
    } catch (error) {
      throw new Error(t("ui.export_link_failed", {link: address, reason: errorMessage(error)}))
    }
  }
  await Promise.all(Array.from(page.querySelectorAll("a[href]"), complete))
}

/** How much of a page is read at once, in characters: a long one must not keep the window from answering. */
const PART_LENGTH = 200_000

async function readPage(html: string): Promise<Document> {
  const page = document.implementation.createHTMLDocument()
  page.open()
  for (let from = 0; from < html.length; from += PART_LENGTH) {
    page.write(html.slice(from, from + PART_LENGTH))
    await new Promise(resolve => setTimeout(resolve))
  }
  page.close()
  return page
}

/**
 * A rendered document as a page that needs nothing else: it brings its look, its fonts and its pictures along.
 * @param html what stands in the page's body
 */
export async function buildStandaloneHtml(html: string, documentPath: string): Promise<string> {
  const page = await readPage(html)
  const {documentElement: root, head, body} = page
  const own = document.documentElement
  const theme = own.dataset.theme ?? "github-light"
  root.lang = own.lang || "zh-CN"
  root.dataset.theme = theme
  root.dataset.folivantExport = ""
  root.className = ["light", "dark"].filter(name => own.classList.contains(name)).join(" ")

  const article = page.createElement("article")
  article.className = "markdown-body folivant-html-export"
  article.dataset.documentTheme = theme
  article.dataset.documentStyleApi = "1"
  // One by one: a long note has more of them than a call may have arguments.
  while (body.firstChild) article.append(body.firstChild)
  body.append(article)

  for (const element of page.querySelectorAll("base")) element.remove()
  const meta = (attributes: Record<string, string>) => {
    const element = page.createElement("meta")
    for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value)
    return element
  }
  head.prepend(meta({charset: "utf-8"}))
  page.title = baseName(documentPath).replace(/\.[^.]*$/, "") || "Folivant"
  head.append(meta({name: "viewport", content: "width=device-width, initial-scale=1"}))
  const style = page.createElement("style")
  const formulas = page.querySelector(".katex") ? await formulaStyle() : ""
  style.textContent = [
    fonts,
    THEME_DOCUMENT_CSS,
    await themeStyle(),
    DOCUMENT_STYLE_API_CSS,
    documentStyle,
    formulas,
    await colourCode(page),
    pageStyle,
  ].join("\n")
  head.append(style)

  adaptContent(page)
  const findFile = createFileFinder(documentPath)
  await resolveWikiLinks(page, findFile)
  await embedImages(page, documentPath, findFile)
  await completeLinks(page, documentPath, findFile)
  return `<!DOCTYPE html>\n${root.outerHTML}`
}
