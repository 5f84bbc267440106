/*
 * Checks the commands that each system would get, without running them, and on Linux what happens
 * when no opener can be found.
 */
import {afterEach, expect, it, vi} from "vitest"
import {openCommand, revealCommand, revealFile} from "./open-with"

it.each<[NodeJS.Platform, string, open: string, reveal: string | undefined]>([
  [
    "win32",
    "C:\\a b\\n.md",
    "rundll32 url.dll,FileProtocolHandler C:\\a b\\n.md",
    'explorer /select,"C:\\a b\\n.md"',
  ],
  [
    "win32",
    "\\\\server\\share\\a, b.md",
    "rundll32 url.dll,FileProtocolHandler \\\\server\\share\\a, b.md",
    'explorer /select,"\\\\server\\share\\a, b.md"',
  ],
  ["darwin", "/a b/n.md", "open /a b/n.md", "open -R /a b/n.md"],
  ["linux", "/a b/n.md", "xdg-open /a b/n.md", undefined],
])("on %s shows %s", (platform, path, open, reveal) => {
  // Arguments are joined by blanks only for comparison; the quotes expected on Windows belong to
  // the argument itself.
  expect(openCommand(path, platform).join(" ")).toBe(open)
  expect(revealCommand(path, platform)?.join(" ")).toBe(reveal)
})

afterEach(() => vi.unstubAllEnvs())

it.runIf(process.platform === "linux")("says when there is no file manager", async () => {
  // With this search path xdg-open cannot be started, so success below means that it was not
  // needed.
  vi.stubEnv("PATH", "/nowhere")
  await expect(revealFile("/a b/n.md", async () => false)).rejects.toThrow("xdg-open")
  await revealFile("/a b/n.md", async () => true)
})
