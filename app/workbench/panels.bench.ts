/*
 * Times two scenes of a running workbench, one after the other: a content search through 20,000
 * notes with a long outline open, then a graph of 2,000 notes. Each scene starts a workbench,
 * drives its page with Playwright, prints what it measured and disposes of the workbench even when
 * a step throws. The helpers put a probe into the page before the work and read it afterwards, so
 * the probe has to be there before the first key or mouse event.
 */
import type {Page} from "playwright-core"
import {showsWindows} from "../../testing/bare-browser"
import {median} from "../../testing/bench"
import {startWorkbench} from "../../testing/workbench"

/**
 * A figure over its limit gets a cross but throws nothing, so the run goes on. The comparison
 * comes before the rounding: 100.4 against 100 fails, though it prints as 100.
 */
function report(name: string, time: number, limit: number, unit = "ms") {
  console.log(`${time <= limit ? "✓" : "✗"} ${name}: ${time.toFixed(0)} ${unit} (at most ${limit})`)
}

/** Takes down the page's longest task while something happens. */
async function longestTask(page: Page, work: () => Promise<unknown>) {
  await page.evaluate(() => {
    // The zero is the answer when no long task was seen; Math.max of nothing would be -Infinity.
    const tasks = [0]
    const take = (entries: PerformanceEntryList) => tasks.push(...entries.map(({duration}) => duration))
    const observer = new PerformanceObserver(list => take(list.getEntries()))
    observer.observe({type: "longtask"})
    const longest = () => {
      // Entries that still wait for the observer's callback are fetched here, or a task that has
      // only just ended would be missed.
      take(observer.takeRecords())
      return Math.max(...tasks)
    }
    // A function can't be returned from the page, so it stays on the window for the second
    // evaluate.
    Object.assign(window, {longest})
  })
  await work()
  return page.evaluate(() => (window as unknown as {longest(): number}).longest())
}

/** Milliseconds from the last key until the page shows what the selector names. */
const timeOf = (page: Page, selector: string) =>
  page.evaluate(
    selector =>
      new Promise<number>(resolve => {
        let start = performance.now()
        // Each key moves the start, so after "needle" the time counts from the last "e". Capturing
        // on the window comes before the handlers of the elements inside.
        addEventListener("keydown", () => (start = performance.now()), {capture: true})
        const look = () =>
          document.querySelector(selector) ? resolve(performance.now() - start) : requestAnimationFrame(look)
        look()
      }),
    selector,
  )

/** Milliseconds between the pictures that the page shows while something happens. */
async function frames(page: Page, work: () => Promise<unknown>) {
  await page.evaluate(() => {
    const frames: number[] = []
    let last = performance.now()
    const next = (now: number) => {
      frames.push(now - last)
      last = now
      requestAnimationFrame(next)
    }
    requestAnimationFrame(next)
    // This is the same array that the loop goes on filling; the later evaluate returns a copy of
    // what it holds by then.
    Object.assign(window, {frames})
  })
  await work()
  return page.evaluate(() => (window as unknown as {frames: number[]}).frames)
}

const notes = (count: number, text: (index: number) => string) =>
  Object.fromEntries(
    Array.from({length: count}, (_, index) => [`folder ${index % 9}/note ${index}.md`, text(index)]),
  )

async function searchAndOutline() {
  const headings = Array.from(
    {length: 5000},
    (_, at) => `${"#".repeat(1 + (at % 3))} Heading ${at}\n\ntext\n`,
  )
  const workbench = await startWorkbench({
    files: {
      ...notes(20_000, at => `# Note ${at}\n\nSome text${at % 2 ? " with a needle in it" : ""}.\n`),
      "long.md": headings.join("\n"),
    },
    isHeaded: showsWindows,
  })
  const {page} = workbench
  try {
    await workbench.open("long.md")
    await page.locator(".explorer .outline-row").first().waitFor()
    report("rows in the page for 5,000 headings", await page.locator(".outline-row").count(), 200, "rows")

    await page.getByRole("navigation").getByRole("button", {name: "Search"}).click()
    await page.getByRole("tab", {name: "Content search"}).click()
    await page.getByRole("textbox", {name: "Content search"}).click()
    const longest = await longestTask(page, async () => {
      // Not awaited yet: the probe has to listen before the typing starts, and it resolves only
      // once a match is shown.
      const shown = timeOf(page, ".search-match")
      await page.keyboard.type("needle", {delay: 50})
      report("from the last key to the first of 10,000 matches in 20,000 notes", await shown, 500)
      // Waiting for the full count keeps the rest of the search within the measured time. Every
      // odd note has the needle, which makes 10,000.
      await page.getByText(/^10,?000 results$/).waitFor()
    })
    report("longest task meanwhile", longest, 100)
  } finally {
    await workbench.dispose()
  }
}

async function graph() {
  const count = 2000
  // Each note has two links: note 1 leads to note 1919 (7919 % 2000) and to note 0 (1 / 12 rounded
  // down).
  const workbench = await startWorkbench({
    files: notes(count, at => `[[note ${(at * 7919) % count}]] [[note ${Math.floor(at / 12)}]]\n`),
    isHeaded: showsWindows,
  })
  const {page} = workbench
  try {
    // The clock starts only when the files are listed, so the start of the application isn't
    // counted.
    await page.locator(".file-tree-row").first().waitFor()
    const start = performance.now()
    await page.getByRole("navigation").getByRole("button", {name: "Search"}).click()
    await page.waitForSelector(".graph-viewport canvas[style*=transform]")
    report(`graph of ${count} notes and 4,000 links`, performance.now() - start, 1000)

    const box = (await page.locator(".graph-viewport").boundingBox())!
    const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
    await page.mouse.move(x, y)
    const times = await frames(page, async () => {
      // Thirty steps of the wheel one way and thirty back add up to nothing, so the drag begins
      // after as much zooming in as out.
      for (let step = 0; step < 60; step++) await page.mouse.wheel(0, step < 30 ? -40 : 40)
      await page.mouse.move(box.x + 8, box.y + 8)
      await page.mouse.down()
      for (let step = 0; step < 60; step++) await page.mouse.move(box.x + 8 + step * 2, box.y + 8 + step * 3)
      await page.mouse.up()
    })
    // At 60 pictures a second one takes 16.7 ms. The median lets single slow frames pass.
    report("median frame while it is zoomed and moved", median(times), 17)
  } finally {
    await workbench.dispose()
  }
}

await searchAndOutline()
await graph()
