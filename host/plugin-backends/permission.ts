import {join} from "node:path"
import type {Dialogs, ShellWindow} from "../../shell"
import type {BackendGrants, CheckPackage} from "../plugin-packages"
import {failure, texts} from "./texts"

interface PermissionOptions {
  dialogs: Pick<Dialogs, "looks" | "showMessage">
  grants: BackendGrants
  checkPackage: CheckPackage
  /** Where the plugins lie that ship with the application. */
  bundledPlugins: string
}

/** A name that could pass for a part of the question gives way to the id. */
const isPlainName = (name: string) =>
  name.length <= 80 && !/[\p{Cc}\p{Cf}\p{Zl}\p{Zp}]/u.test(name) && name.trim()

/** Asks the user, once for each build of a plugin, whether its backend may run. */
export class BackendPermission {
  private readonly questions = new Map<string, Promise<void>>()

  constructor(private readonly options: PermissionOptions) {}

  /** Settles when the build may run; rejects when the user refuses. */
  async confirm(window: ShellWindow, id: string, hash: string, name: string): Promise<void> {
    const key = `${id}:${hash}`
    const running = this.questions.get(key)
    if (running) return running
    const question = this.ask(window, id, hash, name).finally(() => this.questions.delete(key))
    this.questions.set(key, question)
    return question
  }

  private async ask(window: ShellWindow, id: string, hash: string, name: string) {
    const {dialogs, grants} = this.options
    if ((await grants.has(id, hash)) || (await this.isShipped(id, hash))) return
    const {permissions, allowBackend, backendDetail, allow, cancel} = texts[dialogs.looks.of(window).language]
    const answer = await dialogs.showMessage(
      {
        kind: "warning",
        title: permissions,
        message: allowBackend(isPlainName(name) ? name : id),
        detail: backendDetail,
        buttons: [allow, cancel],
        defaultButton: 1,
        cancelButton: 1,
      },
      window,
    )
    if (answer !== 0) throw failure("notGranted")
    await grants.add(id, hash)
  }

  private async isShipped(id: string, hash: string) {
    try {
      const {buildHash} = await this.options.checkPackage({folder: join(this.options.bundledPlugins, id)})
      return buildHash === hash
    } catch {
      return false
    }
  }
}
