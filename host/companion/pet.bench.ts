import {readdirSync, readFileSync} from "node:fs"
import {setTimeout as sleep} from "node:timers/promises"
import {startTestShell} from "../../shell/test-shell"
import {report} from "../../testing/bench"
import {startDisplay} from "../../testing/display"
import {startWorkbench} from "../../testing/workbench"

/** Until all that a change has set off is done. */
const SETTLE_MS = 30_000
const MEASURED_MS = 40_000

/** The processor time of a process and all that it has started, in hundredths of a second. */
function processorTime(root: number): number {
  const children = new Map<number, number[]>()
  const times = new Map<number, number>()
  for (const name of readdirSync("/proc").filter(name => /^\d+$/.test(name))) {
    try {
      const stat = readFileSync(`/proc/${name}/stat`, "utf8")
      const fields = stat.slice(stat.lastIndexOf(")") + 2).split(" ")
      const [parent, id] = [Number(fields[1]), Number(name)]
      children.set(parent, [...(children.get(parent) ?? []), id])
      times.set(id, Number(fields[11]) + Number(fields[12]))
    } catch {} // it has just ended
  }
  const sum = (id: number): number =>
    (children.get(id) ?? []).reduce((total, child) => total + sum(child), times.get(id) ?? 0)
  return sum(root)
}

const stopDisplay = process.env.DISPLAY ? undefined : await startDisplay()
const board = {"plugins.installed": ["control-board"], "plugins.enabled": ["control-board"]}
const workbench = await startWorkbench({isHeaded: true, settings: board})
await workbench.page.getByRole("button", {name: "Control board"}).click()
const wish = workbench.page.getByRole("switch", {name: "Pet on the desktop"}).first()

// The same page in a window with a frame, of a browser of its own.
const ordinary = await startTestShell({isHeaded: true})
const window = await ordinary.openWindow({bounds: {x: 0, y: 0, width: 168, height: 204}})

/** What both take meanwhile, while nobody does anything. */
async function idleTimes() {
  await sleep(SETTLE_MS)
  const read = () => {
    const application = processorTime(workbench.application.process.pid!)
    return {ours: application, bare: processorTime(process.pid) - application}
  }
  const before = read()
  await sleep(MEASURED_MS)
  const after = read()
  return {ours: after.ours - before.ours, bare: after.bare - before.bare}
}

const without = await idleTimes()
await window.loadPage("companion/index.html")
await wish.click()
await workbench.application.page("companion/index.html")
const shown = await idleTimes()
const [ours, bare] = [shown.ours - without.ours, shown.bare - without.bare]
const share = (hundredths: number) => `${((hundredths * 1000) / MEASURED_MS).toFixed(1)} %`
report("the pet waits", ours / bare, 1.2, `${share(ours)} of a core, its page alone ${share(bare)}`)
await ordinary.stop()
await workbench.dispose()
stopDisplay?.()
