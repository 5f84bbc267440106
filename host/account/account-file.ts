/*
 * Keeps one account record on disk as encrypted JSON. Reading tells a missing file, which means no
 * account, from one that can't be used; writing without a record removes the file.
 */
import {mkdir, rm} from "node:fs/promises"
import {dirname} from "node:path"
import {isMissing} from "../../packages/core"
import type {Secrets} from "../../shell"
import {readWhole} from "../read-file"
import {replaceFile} from "../replace-file"
import type {AccountSessionRecord} from "./account-session"
import {failure} from "./texts"

/** Keeps the signed-in account, encrypted as a whole. */
export class AccountFile {
  constructor(
    private readonly path: string,
    private readonly secrets: Secrets,
  ) {}

  async read(): Promise<AccountSessionRecord | undefined> {
    try {
      return JSON.parse(await this.secrets.decrypt(await readWhole(this.path)))
    } catch (error) {
      if (isMissing(error)) return undefined
      // Failed decryption and broken JSON end here too, so neither passes for being signed out.
      throw failure("unreadableFile")
    }
  }

  async write(record?: AccountSessionRecord) {
    // With force, removing a file that isn't there succeeds.
    if (!record) return rm(this.path, {force: true})
    if (!(await this.secrets.isAvailable())) throw failure("noEncryption")
    const data = await this.secrets.encrypt(JSON.stringify(record))
    await mkdir(dirname(this.path), {recursive: true})
    // Mode 0o600 lets the file's owner alone read and write it.
    await replaceFile(this.path, `${this.path}.tmp`, file => file.writeFile(data), {mode: 0o600})
  }
}
