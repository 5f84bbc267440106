import {readFile} from "node:fs/promises"
import {join} from "node:path"
import * as privacy from "../../packages/core/channels/privacy"
import type {Host} from "../host"
import type {UsagePreferences} from "../telemetry"
import {POLICY_ID, POLICY_VERSION} from "./consent"

/** Name of the Markdown file; any language but "en" has the Chinese one. */
export const policyDocumentName = (language: unknown = "zh-CN", kind: unknown = "privacy") =>
  `${kind === "license" ? "license" : "privacy"}.${language === "en" ? "en" : "zh-CN"}.md`

export interface PrivacyIpcOptions extends Pick<Host, "ipc" | "shell" | "consent"> {
  usagePreferences: UsagePreferences
  /** Starts, once, what needs the user's consent. */
  startServices(): void
}

/** Shows the licence and the privacy policy and takes the user's answer. */
export function registerPrivacyIpc({
  ipc,
  shell,
  consent,
  usagePreferences,
  startServices,
}: PrivacyIpcOptions) {
  const {app} = shell
  const policyDocumentPath = (language?: unknown, kind?: unknown) =>
    join(app.folders.resources, "host", policyDocumentName(language, kind))

  ipc.handle(privacy.getPolicy, async (_, language, kind) => {
    const accepted = await consent.hasPrivacyConsent()
    if (accepted) startServices()
    const content = await readFile(policyDocumentPath(language, kind), "utf8")
    return {policyId: POLICY_ID, policyVersion: POLICY_VERSION, content, accepted}
  })

  ipc.handle(privacy.acceptPolicy, async (_, choice) => {
    const record = await consent.writePrivacyConsent(choice)
    await usagePreferences.set({usage: record.telemetryConsent, device: false})
    startServices()
    return record
  })

  ipc.handle(privacy.declinePolicy, () => app.quit())
}
