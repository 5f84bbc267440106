// A paragraph is read in one go: the page stands still meanwhile.
import {reportGrowth} from "../../../testing/bench"
import {normalizeSyntaxOptions} from "../../markdown/syntax-options"
import {markdownLanguage} from "./markdown-language"

/**
 * Built once out here, so the timed callback holds parsing alone.
 */
const {parser} = markdownLanguage(normalizeSyntaxOptions()).language

/**
 * No sample holds an empty line, so copies set end to end stay one paragraph. The padded one is a
 * backtick and 59 blanks.
 */
const lines: Record<string, string> = {
  "lines of text": "Somebody wrote a long text, and broke each of its lines.\n",
  "lines of a log": "2024-01-01 12:00:00 [INFO] app.my_part: x=1 <id> *** done\n",
  "lines of data": '{"a": [1, 2], "b_c": "x*y", "d": "https://example.com/e?f=1"},\n',
  "blanks behind a mark": "` ".padEnd(60),
  "parts of a long word": "without_blanks_",
}

for (const [name, line] of Object.entries(lines)) reportGrowth(name, line, 2000, text => parser.parse(text))
