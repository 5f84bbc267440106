import type {PageBridge} from "./bridge/bridge"
import {shellChannels} from "./bridge/messages"
import type {Spelling, Windows} from "./types"

/** Tells every page, also those that open later, which words the user calls right. */
export class PageSpelling implements Spelling {
  #words: string[] = []

  constructor(
    private readonly windows: Windows,
    private readonly bridge: PageBridge,
  ) {
    bridge.connected.event(window => bridge.send(window, shellChannels.words, this.#words))
  }

  setWords(words: string[]) {
    this.#words = words
    for (const window of this.windows.all()) this.bridge.send(window, shellChannels.words, words)
  }
}
