import {execFile} from "node:child_process"
import {promisify} from "node:util"
import type {ProcessFigures} from "../types"
import type {Session} from "./connection"

/** Bytes of memory of each process; Windows has no such quick answer and is left out. */
async function readMemory(ids: number[]): Promise<Map<number, number>> {
  if (process.platform === "win32") return new Map()
  const {stdout} = await promisify(execFile)("ps", ["-o", "pid=,rss=", "-p", ids.join(",")])
  return new Map(
    stdout
      .trim()
      .split("\n")
      .map(line => line.trim().split(/\s+/).map(Number))
      .map(([id, kilobytes]) => [id!, kilobytes! * 1024]),
  )
}

/**
 * The process that runs a page. The protocol doesn't name it, but browser and page both tell how long it has
 * worked. Answers nothing when two processes have worked equally long.
 */
export async function findPageProcess(browser: Session, page: Session): Promise<number | undefined> {
  const readTimes = async () => {
    const {processInfo} = await browser.send("SystemInfo.getProcessInfo")
    return new Map(processInfo.map(({id, cpuTime}) => [id, cpuTime]))
  }
  const before = await readTimes()
  await page.send("Performance.enable", {})
  const {metrics} = await page.send("Performance.getMetrics")
  await page.send("Performance.disable")
  const after = await readTimes()
  const time = metrics.find(({name}) => name === "ProcessTime")?.value ?? Number.NaN
  const found = [...before].filter(([id, start]) => start <= time && time <= (after.get(id) ?? 0))
  return found.length === 1 ? found[0]![0] : undefined
}

/** Tells what the browser's processes use; the load counts since the last time it was asked. */
export class ProcessMeter {
  #last = new Map<number, {cpuTime: number; at: number}>()

  async measure(browser: Session): Promise<ProcessFigures[]> {
    const {processInfo} = await browser.send("SystemInfo.getProcessInfo")
    const memory = await readMemory(processInfo.map(({id}) => id)).catch(() => new Map<number, number>())
    const at = performance.now() / 1000
    const last = this.#last
    this.#last = new Map(processInfo.map(({id, cpuTime}) => [id, {cpuTime, at}]))
    return processInfo.map(({type, id, cpuTime}) => {
      const before = last.get(id)
      const load = before ? (cpuTime - before.cpuTime) / (at - before.at) : 0
      return {type, processId: id, cpu: Math.max(0, load * 100), memory: memory.get(id) ?? 0}
    })
  }
}
