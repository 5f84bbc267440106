/*
 * Puts language, color scheme and colors on the root element before drawing, then starts either a
 * message or a file picker, depending on the request's type.
 */
import {render} from "lit"
import {FilePicker} from "./file-picker"
import {answer, colorScheme, colors, fitHeight, language, request} from "./host"
import {showMessage} from "./message-box"

document.documentElement.lang = language
document.documentElement.dataset.colorScheme = colorScheme
for (const [name, color] of Object.entries(colors))
  if (color) document.documentElement.style.setProperty(`--${name}`, color)
if (request.type === "message") showMessage(request.options, answer, fitHeight)
else {
  // The callback reads picker, so it can run only after the constructor has returned.
  const picker = new FilePicker(request.options, () => render(picker.view(), document.body))
  addEventListener("keydown", event => picker.handleKey(event))
  picker.start()
}
