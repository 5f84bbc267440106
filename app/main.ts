import {userDataFolder} from "../packages/core/channels/application"

declare const desktopBridge: {
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  getParam(name: string): string | null
}

const main = document.createElement("main")
main.append(Object.assign(document.createElement("h1"), {textContent: "Folivant"}))
const tell = (text: string) => main.append(Object.assign(document.createElement("p"), {textContent: text}))
document.querySelector("#app")!.replaceChildren(main)

tell(desktopBridge.getParam("open-file") || "No file was given.")
desktopBridge.invoke(userDataFolder.name).then(
  folder => tell(`Settings lie in ${folder}`),
  error => tell(String(error)),
)
