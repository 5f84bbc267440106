/*
 * Holds the words of the question asked before deleting for good, by language; the shared type
 * makes a text missing from one language a compile error.
 */
import type {Language} from "../../shell"

const english = {
  cancel: "Cancel",
  delete: "Delete",
  deleteFile: (name: string) => `Delete "${name}" for good?`,
  // Only exactly 1 takes the singular, so an empty folder reads "0 files".
  deleteFolder: (name: string, files: number) =>
    `Delete the folder "${name}" with ${files === 1 ? "1 file" : `${files} files`} for good?`,
  deleteForGood: "Delete for good",
  noTrash: "There is no trash for this drive. What is deleted can't be brought back.",
}

export const texts: Record<Language, typeof english> = {
  en: english,
  "zh-CN": {
    cancel: "取消",
    delete: "删除",
    deleteFile: name => `永久删除“${name}”？`,
    deleteFolder: (name, files) => `永久删除文件夹“${name}”及其中的 ${files} 个文件？`,
    deleteForGood: "永久删除",
    noTrash: "此磁盘没有回收站，删除后无法恢复。",
  },
}
