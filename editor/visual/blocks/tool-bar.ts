import {errorMessage} from "../../../packages/core"
import {CODE_TOOL_ICONS} from "./tool-icons"

export interface Tool {
  /** Names the tool for stylesheets and tests. */
  action: string
  icon: string
  title: string
  /** Of tools that switch something on and off. */
  isOn?: boolean
  run(): void
}

/** A tool that copies: its button tells how it went. */
export interface CopyTool extends Omit<Tool, "run" | "isOn"> {
  /** What the button says for a moment once the copy is made. */
  done: string
  copy(): Promise<void>
}

const confirmationTime = 1500

function confirmCopies(button: HTMLButtonElement, {icon, title, done, copy}: CopyTool) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const show = (icon: string, title: string) => {
    button.innerHTML = icon
    button.title = title
  }
  button.addEventListener("click", async () => {
    try {
      await copy()
    } catch (error) {
      button.title = errorMessage(error)
      return
    }
    show(CODE_TOOL_ICONS.check, done)
    clearTimeout(timer)
    timer = setTimeout(() => show(icon, title), confirmationTime)
  })
}

function createButton(tool: Tool | CopyTool): HTMLButtonElement {
  const button = document.createElement("button")
  button.type = "button"
  button.className = "codeblock-toolbar-button"
  button.dataset.action = tool.action
  button.innerHTML = tool.icon
  button.title = tool.title
  button.setAttribute("aria-label", tool.title)
  // The focus and the selection stay where they are.
  button.addEventListener("mousedown", event => event.preventDefault())
  if ("copy" in tool) confirmCopies(button, tool)
  else button.addEventListener("click", () => tool.run())
  if ("isOn" in tool) button.setAttribute("aria-pressed", String(tool.isOn))
  return button
}

/** The tools that stand above a rendered block. */
export function createToolBar(label: string, tools: readonly (Tool | CopyTool)[]): HTMLElement {
  const bar = document.createElement("div")
  bar.className = "qz-block-tools"
  bar.dataset.qzEditorUi = "true"
  bar.setAttribute("role", "toolbar")
  bar.setAttribute("aria-label", label)
  bar.append(...tools.map(createButton))
  return bar
}
