import {afterEach, beforeEach, expect, it, vi} from "vitest"
import {AutosaveTimer} from "./autosave-timer"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it("saves after a pause, and at times while somebody types without one", () => {
  let saves = 0
  const timer = new AutosaveTimer(() => saves++)
  const type = (milliseconds: number) => {
    for (let passed = 0; passed < milliseconds; passed += 500) {
      timer.restart(1)
      vi.advanceTimersByTime(500)
    }
  }
  type(1000)
  expect(saves).toBe(0)
  vi.advanceTimersByTime(500)
  expect(saves).toBe(1)
  type(16_000)
  expect(saves).toBe(11)
  timer.stop()
  vi.runAllTimers()
  expect(saves).toBe(11)
})
