import type {Tokenizer} from "../tokens"

const prefix = "www."

/** Whether what looks like an address of mail can be one: "package@1.0" names a version. */
export const isMailAddress = (text: string) => /\.(?:xn--[a-z\d-]+|\p{L}{2,})[._-]*$/iu.test(text)

/** Also detects addresses that begin with "www."; others without a scheme, as "todo.md" and "//server/a.txt", stay text. */
export function bareLinks(md: Tokenizer) {
  md.linkify.add("//", null)
  // "~~https://a.org~~": the tildes at the end strike the address through. A backslash belongs to the "<" behind it.
  const matchAtStart = md.linkify.matchAtStart.bind(md.linkify)
  md.linkify.matchAtStart = text => {
    const match = matchAtStart(text)
    for (const part of match ? (["raw", "url"] as const) : [])
      match![part] = match![part].replace(/(?:~~+|\\)$/, "")
    return match
  }
  const match = md.linkify.match.bind(md.linkify)
  md.linkify.match = text =>
    (match(text) ?? []).filter(({raw}) => !/^[^:/]*@/.test(raw) || isMailAddress(raw))
  md.linkify.add(prefix, {
    validate(text, tail, {re}) {
      const host = re.get_relative_proto_validator()
      host.lastIndex = tail - prefix.length
      return Math.max(0, (host.exec(text)?.[0].length ?? 0) - prefix.length)
    },
    normalize(match) {
      match.url = `http://${match.url}`
    },
  })
}
