import {chmodSync, mkdtempSync, rmSync} from "node:fs"
import {tmpdir} from "node:os"
import {join} from "node:path"

/**
 * Gives this process, and all that it starts from now on, a temporary folder of their own. It goes when the process
 * ends, with whatever was left in it: nobody who works there need clear up, nor does a failure leave anything.
 */
export function useOwnTemporaryFolder() {
  const folder = mkdtempSync(join(tmpdir(), "folivant-run-"))
  chmodSync(folder, 0o711) // programs of other users reach what a test lets them reach
  // Each system has a name of its own for it.
  for (const variable of ["TMPDIR", "TEMP", "TMP"]) process.env[variable] = folder
  process.once("exit", () => rmSync(folder, {recursive: true, force: true, maxRetries: 10, retryDelay: 100}))
}
