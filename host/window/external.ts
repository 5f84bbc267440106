import type {Desktop} from "../../shell"

/** Opens a web, mail or telephone address with the user's own program; anything else opens nothing. */
export function openExternal(desktop: Desktop, address: unknown) {
  if (typeof address !== "string") return
  if (!URL.canParse(address)) return console.warn("[window-open] Invalid external URL:", address)
  if (/^(?:https?|mailto|tel):$/.test(new URL(address).protocol))
    desktop.openAddress(address).catch(error => console.error(error))
}
