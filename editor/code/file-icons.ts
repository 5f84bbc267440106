import {baseName} from "../../packages/core"
import {iconOfExtension} from "../syntax/languages/icon-names"
import {keyedIcon, logIcon, textIcon} from "../syntax/languages/icons"

/** The name at the end of a path. Texts name files too, those of any system. */
export const fileNameOf = (path: string) => baseName(path, "windows")

const makefileName = /^(?:gnu)?makefile(?:\..*)?$/
const specialFiles: [name: RegExp, icon: string][] = [
  [/^dockerfile(?:\..*)?$/, "docker"],
  [makefileName, "makefile"],
  [/^cmakelists\.txt$/, "cmake"],
]

export const isMakefile = (base: string) => makefileName.test(base)

/** The icon of a code file, by its name. */
export function codeFileIcon(fileName: string): string | undefined {
  const base = fileNameOf(fileName).toLowerCase()
  const extension = base.includes(".") ? base.split(".").at(-1)! : ""
  const special = specialFiles.find(([name]) => name.test(base))?.[1]
  if (!special && /^(?:txt|text|plaintext)$/.test(extension)) return textIcon
  if (!special && extension === "log") return logIcon
  const icon = special ?? iconOfExtension.get(extension)
  return icon && keyedIcon(icon)
}
