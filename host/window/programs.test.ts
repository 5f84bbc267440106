/*
 * Checks isProgram against real files in a temporary folder, for three platforms whatever system
 * runs the test. The platform is passed in, so only the name, the link's target and the mode
 * decide.
 */
import {mkdtemp, rm, symlink, writeFile} from "node:fs/promises"
import {tmpdir} from "node:os"
import {join} from "node:path"
import {expect, it} from "vitest"
import {isProgram} from "./programs"

it("knows what each system would run", async () => {
  const folder = await mkdtemp(join(tmpdir(), "folivant-programs-"))
  const cases: [platform: NodeJS.Platform, runs: string[], shows: string[]][] = [
    ["win32", ["report.pdf.exe", "a.LNK", "a.js. ", "link.pdf"], ["a.pdf", "exe", "a.exe.txt", "run"]],
    ["darwin", ["Report.app", "a.command", "run", "link.pdf"], ["a.pdf", "a.exe", "exe"]],
    ["linux", ["a.desktop", "run", "link.pdf"], ["a.pdf", "a.exe", "exe"]],
  ]
  try {
    for (const [platform, runs, shows] of cases)
      for (const [names, isRun] of [
        [runs, true],
        [shows, false],
      ] as const)
        for (const name of names) {
          const path = join(folder, name)
          // The link's own name looks like a document; only its target's ending, jar, gives it
          // away.
          if (name === "link.pdf") {
            await writeFile(join(folder, "tool.jar"), "")
            await symlink("tool.jar", path)
          } else await writeFile(path, "", {mode: name === "run" ? 0o755 : 0o644})
          expect(await isProgram(path, platform), `${name} on ${platform}`).toBe(isRun)
          // The next platform creates some of the same names again, and symlink fails where one
          // exists.
          await rm(path)
        }
  } finally {
    await rm(folder, {recursive: true})
  }
})
