import {render} from "lit"
import {FilePicker} from "./file-picker"
import {answer, colorScheme, fitHeight, language, request} from "./host"
import {showMessage} from "./message-box"

document.documentElement.lang = language
document.documentElement.dataset.colorScheme = colorScheme
if (request.type === "message") showMessage(request.options, answer, fitHeight)
else {
  const picker = new FilePicker(request.options, () => render(picker.view(), document.body))
  addEventListener("keydown", event => picker.handleKey(event))
  picker.start()
}
