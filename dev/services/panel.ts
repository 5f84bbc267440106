/** A titled box with buttons and what they print. */
export function addPanel(
  title: string,
  actions: Record<string, (print: Print) => unknown>,
  input?: HTMLElement,
) {
  const section = document.createElement("section")
  const heading = document.createElement("h2")
  heading.textContent = title
  const output = document.createElement("pre")
  // Adds one line and scrolls down to it. Texts are printed as they are and other values as JSON,
  // so `print("a", 2)` adds "a 2".
  const print: Print = (...values) => {
    output.textContent += `${values.map(show).join(" ")}\n`
    output.scrollTop = output.scrollHeight
  }
  const buttons = Object.entries(actions).map(([label, run]) => {
    const button = document.createElement("button")
    button.textContent = label
    button.onclick = async () => {
      try {
        // Waiting works for plain values and promises alike, and a failure of either kind ends up
        // as a "✗" line. An action that returns nothing adds no line of its own.
        const answer = await run(print)
        if (answer !== undefined) print(answer)
      } catch (error) {
        print("✗", (error as Error).message)
      }
    }
    return button
  })
  section.append(heading, ...(input ? [input, " "] : []), ...buttons, output)
  document.querySelector("main")!.append(section)
}

export type Print = (...values: unknown[]) => void

const show = (value: unknown) => (typeof value === "string" ? value : JSON.stringify(value, null, 1))
