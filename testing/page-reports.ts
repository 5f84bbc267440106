import type {BrowserContext, ConsoleMessage} from "playwright-core"

let reports: string[] = []
/** A plugin needs no stylesheet; the window asks for one to find out. */
const expected = [/^Failed to load resource.*\n.*\/remote-plugins\/[^/]+\/style\.css/]

/** Tells that this test, or those of the file that follow, make pages report such errors. */
export const expectReports = (...patterns: RegExp[]) => void expected.push(...patterns)

function noteMessage(message: ConsoleMessage) {
  // Of what could not be loaded, the text alone doesn't say.
  if (message.type() === "error") reports.push(`${message.text()}\n    in ${message.location().url}`)
}

/**
 * Collects what pages report of themselves, also from before: uncaught errors, and what stands in their consoles as an
 * error, such as violations of a page's policy.
 */
export async function collectReports(context: BrowserContext) {
  const noteError = ({stack}: Error) => void reports.push(String(stack))
  context.on("weberror", error => noteError(error.error()))
  context.on("console", noteMessage)
  const earlier = context.pages().map(async page => {
    for (const error of await page.pageErrors()) noteError(error)
    for (const message of await page.consoleMessages()) noteMessage(message)
  })
  await Promise.allSettled(earlier) // a page may be gone
}

/** Fails the test whose pages reported something unexpected. */
export function judgeReports() {
  const unexpected = new Set(reports.filter(report => !expected.some(pattern => pattern.test(report))))
  reports = []
  if (unexpected.size) throw new Error(`Pages have reported errors:\n\n${[...unexpected].join("\n\n")}`)
}
