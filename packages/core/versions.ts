const numbersOf = (version: string) =>
  version
    .replace(/^v/, "")
    .split(/[.-]/)
    .map(part => Number.parseInt(part, 10) || 0)

/**
 * Above 0 when the first version is newer, below 0 when it is older. Versions are compared number by number; whatever
 * is missing or no number counts as 0.
 */
export function compareVersions(first: string, second: string): number {
  const [a, b] = [numbersOf(first), numbersOf(second)]
  for (let index = 0; index < Math.max(a.length, b.length); index++) {
    const difference = (a[index] ?? 0) - (b[index] ?? 0)
    if (difference) return Math.sign(difference)
  }
  return 0
}
