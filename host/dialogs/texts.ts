/*
 * Holds the pickers' titles and filter name by language; each language must have all the English
 * keys.
 */
import type {Language} from "../../shell"

const english = {
  chooseFolder: "Choose a folder",
  chooseFile: "Choose a file",
  saveAs: "Save as",
  markdownFile: "Markdown file",
}

export const texts: Record<Language, typeof english> = {
  en: english,
  "zh-CN": {
    chooseFolder: "选择文件夹",
    chooseFile: "选择文件",
    saveAs: "另存为",
    markdownFile: "Markdown文件",
  },
}
