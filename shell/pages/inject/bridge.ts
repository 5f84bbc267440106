import {shellChannels} from "../../bridge/messages"
import type {DesktopBridge} from "../../types"
import {deliverFilesWithPaths} from "./dropped-files"
import {connectToHost} from "./host-connection"
import {createSpelling} from "./spelling"

/** Filled in by the shell for each window, around this script. */
declare const shellConfig: {
  address: string
  /** Address of the spelling dictionary. */
  dictionary: string
  parameters: Record<string, string>
}

const isExternal = (url: string) => /^(https?|mailto|tel):/i.test(url)

function install() {
  const host = connectToHost(shellConfig.address)
  const listeners = new Map<string, {channel: string; remove(): void}>()
  let lastToken = 0

  const bridge: DesktopBridge = {
    invoke: host.invoke,
    send: host.send,
    on(channel, listener) {
      const token = `${channel}#${++lastToken}`
      const remove = host.on(channel, (...args) => listener({channel}, ...(args as never[])))
      listeners.set(token, {channel, remove})
      return token
    },
    off(channel, token) {
      const entry = listeners.get(token)
      if (entry?.channel !== channel) return
      entry.remove()
      listeners.delete(token)
    },
    getParam: name => (Object.hasOwn(shellConfig.parameters, name) ? shellConfig.parameters[name]! : null),
    getPathForFile: deliverFilesWithPaths(host),
    spellcheck: createSpelling(host, shellConfig.dictionary),
  }
  Object.defineProperty(window, "desktopBridge", {value: Object.freeze(bridge), enumerable: true})

  // A web address opens in the user's own browser; a window for it would only flash up and be closed again.
  const openWindow = window.open
  window.open = (url, name, features) => {
    const address = url ? new URL(url, document.baseURI).href : ""
    if (!isExternal(address)) return openWindow.call(window, url, name, features)
    host.send(shellChannels.externalLink, address)
    return null
  }
}

// An empty page may come between two of ours, unless a page of ours opened it to fill it. Frames speak through
// their page.
if (window === window.top && (location.protocol === "file:" || window.opener)) install()
