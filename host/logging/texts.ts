/*
 * Holds the export dialog's words by language; the English object sets the keys.
 */
import type {Language} from "../../shell"

const english = {
  exportLogs: "Export diagnostic logs",
  logs: "Diagnostic logs",
}

export const texts: Record<Language, typeof english> = {
  en: english,
  "zh-CN": {
    exportLogs: "导出诊断日志",
    logs: "诊断日志",
  },
}
