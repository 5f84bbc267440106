import {render} from "lit"
import {FilePicker} from "./filePicker"
import {answer, colorScheme, fitHeight, language, request} from "./host"
import {showMessage} from "./messageBox"

document.documentElement.lang = language
document.documentElement.dataset.colorScheme = colorScheme
if (request.type === "message") showMessage(request.options, answer, fitHeight)
else {
  const picker = new FilePicker(request.options, () => render(picker.view(), document.body))
  addEventListener("keydown", event => picker.handleKey(event))
  picker.start()
}
