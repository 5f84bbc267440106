/** Takes secrets out of a text that somebody reads, the longest first: one may hold another. */
export const redactSecrets = (text: string, secrets: Iterable<string>): string =>
  [...secrets]
    .filter(Boolean)
    .sort((a, b) => b.length - a.length)
    .reduce((rest, secret) => rest.replaceAll(secret, "[redacted]"), text)
