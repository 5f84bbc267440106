/*
 * Holds the wording for showing and quitting Folivant and for its recovery page, one set for each
 * language.
 */
import type {Language} from "../../shell"

const english = {
  show: "Show Folivant",
  quit: "Quit Folivant",

  recoveryTitle: "Folivant needs to recover",
  recoveryExplanation:
    "The editor process stopped before it could draw the window. Your saved files are unchanged.",
  reload: "Reload application",
  safeWorkspace: "Open workspace without restoring tabs",
  close: "Close window",
}

/**
 * `typeof english` makes the English set the measure: a language that lacks one of its keys fails
 * to compile.
 */
export const texts: Record<Language, typeof english> = {
  en: english,
  "zh-CN": {
    show: "显示 Folivant",
    quit: "退出 Folivant",

    recoveryTitle: "Folivant 需要恢复",
    recoveryExplanation: "编辑器进程意外停止，窗口因此未能继续显示。已保存的文件不会受影响。",
    reload: "重新加载应用",
    safeWorkspace: "打开工作区（不恢复标签页）",
    close: "关闭窗口",
  },
}
