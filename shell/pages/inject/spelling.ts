import createSpeller from "nspell"
import {shellChannels} from "../../bridge/messages"
import type {DesktopBridge} from "../../types"
import type {HostConnection} from "./host-connection"

/** The words of one language. Only these letters are judged: names with digits and other scripts are not. */
const judged = /^[a-zA-Z'’-]+$/

/**
 * Whether a word is misspelled must be answered at once, so the first question waits for the dictionary:
 * a fifth of a second, once for each page that asks.
 */
export function createSpelling(host: HostConnection, dictionary: string): DesktopBridge["spellcheck"] {
  let isCorrect: ((word: string) => boolean) | undefined
  let ownWords = new Set<string>()
  host.on(shellChannels.words, words => {
    ownWords = new Set(words as string[])
  })
  return {
    isMisspelled(word) {
      if (!judged.test(word) || ownWords.has(word)) return false
      isCorrect ??= loadDictionary(dictionary)
      const plain = word.replaceAll("’", "'")
      // "well-made" and what stands in quotation marks are in no dictionary.
      const parts = plain.split("-").map(part => part.replace(/^'+|'+$/g, ""))
      return !isCorrect(plain) && parts.some(part => part && !ownWords.has(part) && !isCorrect!(part))
    },
    addToWhitelist: word => host.invoke("spellcheck/addWord", word),
    replaceWhitelist: words => host.invoke("spellcheck/replaceWords", words),
  }
}

function loadDictionary(address: string): (word: string) => boolean {
  const request = new XMLHttpRequest()
  request.open("GET", address, false)
  request.send()
  const {affixes, words} = JSON.parse(request.responseText)
  const speller = createSpeller(affixes, words)
  return word => speller.correct(word)
}
