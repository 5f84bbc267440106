/** The desktop's language as a language tag, such as "zh-CN". */
export function systemLocale(): string {
  const {LC_ALL, LC_MESSAGES, LANG} = process.env
  const name = (LC_ALL || LC_MESSAGES || LANG || "").split(/[.@]/)[0]!.replaceAll("_", "-")
  try {
    return Intl.getCanonicalLocales(name)[0]!
  } catch {
    // "C", "POSIX" or nothing: on Windows and macOS these variables are not set.
    return process.platform === "linux" ? "en-US" : new Intl.DateTimeFormat().resolvedOptions().locale
  }
}
