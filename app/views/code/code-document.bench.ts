/*
 * Measures in a real browser how long opening a 5 MB source file and pressing a key in it take.
 * The page does the timing; the medians are compared here, and browser and server close even when
 * a run fails.
 */
import {chromium} from "playwright-core"
import type {} from "../../../dev/code/bench"
import {findBrowser} from "../../../scripts/prepare.mjs"
import {median, report} from "../../../testing/bench"
import {startPageServer} from "../../../testing/page-server"

/**
 * Split behind each space: the 27 pieces keep their spaces and join to the same text.
 */
const words = "const answer = question ? compute(answer, question) : undefined ".repeat(3).split(/(?<= )/)

const pages = await startPageServer()
const browser = await chromium.launch({executablePath: findBrowser()})

function tell(name: string, {ours, bare}: {ours: number[]; bare: number[]}) {
  const [our, their] = [median(ours), median(bare)]
  // Ours over bare: 26 ms against 20 ms gives 1.3.
  report(name, our / their, 1.3, `${our.toFixed(1)} ms, bare ${their.toFixed(1)} ms`)
}

try {
  const page = await browser.newPage({viewport: {width: 1000, height: 900}})
  await page.goto(`${pages.url}dev/code/bench.html`)
  await page.waitForFunction(() => "codeSpeed" in window)
  tell("opening a source file of 5 MB", await page.evaluate(() => codeSpeed.open(9)))
  tell("a key in a source file of 5 MB", await page.evaluate(words => codeSpeed.type(words), words))
} finally {
  await browser.close()
  await pages.close()
}
