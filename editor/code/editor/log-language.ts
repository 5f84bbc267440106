/*
 * Splits log lines into tokens and colours severity words and timestamps. The tokenizer returns
 * names, `logTags` turns those that start with `log` into tags, and two highlight styles give each
 * tag its colour for light and dark. It keeps no state, so no token depends on the line before.
 */
import {HighlightStyle, LanguageSupport, StreamLanguage, syntaxHighlighting} from "@codemirror/language"
import {Tag} from "@lezer/highlight"

const logTags = {
  logError: Tag.define(),
  logWarning: Tag.define(),
  logInfo: Tag.define(),
  logDebug: Tag.define(),
  logTrace: Tag.define(),
  logTimestamp: Tag.define(),
}

type LogTag = keyof typeof logTags

const severities: Partial<Record<LogTag, string>> = {
  logError: "ERROR ERR FATAL CRITICAL CRIT ALERT EMERG EMERGENCY SEVERE",
  logWarning: "WARN WARNING",
  logInfo: "INFO NOTICE",
  logDebug: "DEBUG",
  logTrace: "TRACE",
}

const tagOfWord = new Map(
  Object.entries(severities).flatMap(([tag, words]) => words.split(" ").map(word => [word, tag])),
)

const time = String.raw`\d{2}:\d{2}:\d{2}(?:[.,]\d+)?`
const timestamp = new RegExp(
  String.raw`^(?:\d{4}-\d{2}-\d{2}(?:[T ]${time}(?:Z|[+-]\d{2}:?\d{2})?)?|${time})(?!\w)`,
)
const string = /^(?:"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*')/
const word = /^[a-z_][\w-]*/i
const number = /^(?:0x[\da-f]+|[+-]?\d+(?:\.\d+)?(?:e[+-]?\d+)?)\b/i

export const logLanguage = StreamLanguage.define({
  name: "Log",
  tokenTable: logTags,
  token(stream) {
    if (stream.eatSpace()) return null
    // Goes before numbers, which would take `2024` off `2024-05-01` and leave the date in pieces.
    if (stream.match(timestamp)) return "logTimestamp"
    // A quote that isn't closed on its line fails here and is passed over alone by `next`, so a
    // severity behind it keeps its colour.
    if (stream.match(string)) return "string"
    // Takes the whole word in any case: `Error` is tagged, `errors` and `error-code` stay plain.
    if (stream.match(word)) return tagOfWord.get(stream.current().toUpperCase()) ?? null
    if (stream.match(number)) return "number"
    stream.next()
    return null
  },
})

/**
 * With `themeType`, CodeMirror applies the style just where the editor's theme is of that kind.
 */
const style = (themeType: "light" | "dark", colors: Record<LogTag, string>) =>
  syntaxHighlighting(
    HighlightStyle.define(
      Object.entries(colors).map(([tag, color]) => ({tag: logTags[tag as LogTag], color})),
      {themeType},
    ),
  )

export const logLanguageSupport = new LanguageSupport(logLanguage, [
  style("light", {
    logError: "#b91c1c",
    logWarning: "#9a6700",
    logInfo: "#0969da",
    logDebug: "#6f42c1",
    logTrace: "#656d76",
    logTimestamp: "#57606a",
  }),
  style("dark", {
    logError: "#f87171",
    logWarning: "#dca74a",
    logInfo: "#569cd6",
    logDebug: "#c586c0",
    logTrace: "#9ca3af",
    logTimestamp: "#9da5b4",
  }),
])
