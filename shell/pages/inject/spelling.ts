import type {DesktopBridge} from "../../types"
import type {HostConnection} from "./hostConnection"

export function createSpelling(host: HostConnection): DesktopBridge["spellcheck"] {
  return {
    isMisspelled: () => false,
    addToWhitelist: word => host.invoke("spellcheck/addWord", word),
  }
}
