import documentStyle from "../../../editor/preview/document.css?inline"
import {DOCUMENT_STYLE_API_CSS, THEME_DOCUMENT_CSS} from "../../../editor/themes"
import {
  baseName,
  errorMessage,
  fileAddress,
  hasScheme,
  imageTypeForPath,
  resolveFileReference,
  splitAddress,
} from "../../../packages/core"
import {t} from "../../i18n"
import {dataUrl, fsApi} from "../../services"
import {adaptContent} from "./adapt-content"
import {colourCode} from "./colour-code"
import {formulaStyle} from "./formula-style"
import pageStyle from "./page.css?inline"
import {themeStyle} from "./theme-style"

const isOnTheWeb = (address: string) =>
  address.startsWith("//") || (hasScheme(address) && !/^(?:file|blob|[a-z]):/i.test(address))

async function readImage(source: string, documentPath: string): Promise<string> {
  if (source.startsWith("blob:")) return dataUrl(await (await fetch(source)).blob())
  const path = resolveFileReference(documentPath, source)
  const bytes = new Uint8Array(await fsApi.readBinaryFile(path))
  return dataUrl(new Blob([bytes], {type: imageTypeForPath(path)?.mimeType ?? "application/octet-stream"}))
}

/** Puts the pictures of this computer into the page. Each file is read once. */
async function embedImages(page: Document, documentPath: string) {
  const images = new Map<string, Promise<string>>()
  for (const image of page.querySelectorAll<HTMLImageElement>("img[src]")) {
    const source = image.getAttribute("src")!.trim()
    if (!source || isOnTheWeb(source)) continue
    let reading = images.get(source)
    if (!reading) {
      reading = readImage(source, documentPath)
      images.set(source, reading)
    }
    try {
      image.src = await reading
    } catch (error) {
      throw new Error(t("ui.export_image_failed", {image: source, reason: errorMessage(error)}))
    }
    image.removeAttribute("srcset")
    image.loading = "eager"
  }
}

/** Links to files lead to their full addresses: the page may lie elsewhere. */
function completeLinks(page: Document, documentPath: string) {
  for (const link of page.querySelectorAll("a[href]")) {
    const address = link.getAttribute("href")!.trim()
    if (!address || address.startsWith("#") || isOnTheWeb(address)) continue
    const {fragment} = splitAddress(address)
    const anchor = fragment === undefined ? "" : `#${fragment}`
    try {
      link.setAttribute("href", fileAddress(resolveFileReference(documentPath, address)) + anchor)
    } catch (error) {
      throw new Error(t("ui.export_link_failed", {link: address, reason: errorMessage(error)}))
    }
  }
}

/**
 * A rendered document as a page that needs nothing else: it brings its look, its fonts and its pictures along.
 * @param html what stands in the page's body
 */
export async function buildStandaloneHtml(html: string, documentPath: string): Promise<string> {
  const page = new DOMParser().parseFromString(html, "text/html")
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
  article.append(...body.childNodes)
  body.replaceChildren(article)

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
  await embedImages(page, documentPath)
  completeLinks(page, documentPath)
  return `<!DOCTYPE html>\n${root.outerHTML}`
}
