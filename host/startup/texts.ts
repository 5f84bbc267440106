/*
 * Holds the same two messages for each interface language; leaving one out fails type checking.
 */
import type {Language} from "../../shell"

const english = {
  goesOn: "The application goes on and keeps your unsaved text. Please save your documents.",
  ok: "OK",
}

export const texts: Record<Language, typeof english> = {
  en: english,
  "zh-CN": {
    goesOn: "应用会继续运行，未保存的文本仍然保留。请保存你的文档。",
    ok: "好",
  },
}
