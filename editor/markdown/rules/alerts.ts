import type {StateCore} from "markdown-it"

const marker = /^\[!(note|tip|important|warning|caution)\]/i

/** Marks quotes that begin with "[!NOTE]" and the like. */
export function alerts({tokens}: StateCore) {
  tokens.forEach((token, index) => {
    if (token.type !== "blockquote_open") return
    const kind = marker.exec(tokens[index + 2]?.content ?? "")?.[1]
    if (kind) token.attrJoin("class", `qz-alert qz-alert-${kind.toLowerCase()}`)
  })
}
