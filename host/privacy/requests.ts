/*
 * Answers three calls from the windows: one gives the policy text and whether consent exists, one
 * stores the user's answer, one quits the application. After an answer the consent is written
 * first, the usage preferences take their value from the written record, and the services start
 * last.
 */
import {readFile} from "node:fs/promises"
import {join} from "node:path"
import * as privacy from "../../packages/core/channels/privacy"
import type {Application} from "../../shell"
import type {Ipc} from "../ipc"
import {logErrorEvent} from "../logging"
import type {UsageStatistics} from "../telemetry"
import {POLICY_ID, POLICY_VERSION, type PrivacyConsent} from "./consent"

/** Name of the Markdown file; any language but "en" has the Chinese one. */
export const policyDocumentName = (language: unknown = "zh-CN", kind: unknown = "privacy") =>
  `${kind === "license" ? "license" : "privacy"}.${language === "en" ? "en" : "zh-CN"}.md`

interface PrivacyIpcOptions {
  ipc: Ipc
  app: Application
  consent: PrivacyConsent
  usage: UsageStatistics
  /** Starts, once, what needs the user's consent. */
  startServices(): void
}

/** Shows the licence and the privacy policy and takes the user's answer. */
export function registerPrivacyIpc({ipc, app, consent, usage, startServices}: PrivacyIpcOptions) {
  // Whatever a window sends comes down to one of four file names: "fr" with "license" gives
  // license.zh-CN.md.
  const policyDocumentPath = (language?: unknown, kind?: unknown) =>
    join(app.folders.resources, "host", policyDocumentName(language, kind))

  ipc.serve(privacy, {
    async getPolicy(_, language, kind) {
      const accepted = await consent.hasPrivacyConsent()
      // Comes before the file is read, so an unreadable document fails the call without holding
      // back the services.
      if (accepted) startServices()
      const content = await readFile(policyDocumentPath(language, kind), "utf8")
      return {policyId: POLICY_ID, policyVersion: POLICY_VERSION, content, accepted}
    },
    async acceptPolicy(_, choice) {
      const record = await consent.writePrivacyConsent(choice)
      // A failure here is only logged: the consent is already written, so the services still
      // start.
      await usage
        .setPreferences({usage: record.telemetryConsent, device: false})
        .catch(error => logErrorEvent("telemetry.preferences.unrecorded", error))
      startServices()
      return record
    },
    declinePolicy: () => app.quit(),
  })
}
