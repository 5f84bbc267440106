import createSpeller from "nspell"
// The package's own module reads these files with Node.js.
import affixes from "../../../node_modules/dictionary-en/index.aff?raw"
import words from "../../../node_modules/dictionary-en/index.dic?raw"

/** Given by the page that loads this script. */
declare const answer: (isCorrect: (word: string) => boolean) => void

const speller = createSpeller(affixes, words)
answer(word => speller.correct(word))
