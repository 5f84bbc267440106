import {join} from "node:path"
import type {ConsentChoice, PrivacyConsentRecord} from "../../packages/core/channels/privacy"
import type {Application} from "../../shell"
import {logErrorEvent} from "../logging"
import {StateFile} from "../state-file"
import {deviceIdentity, TELEMETRY_POLICY_VERSION} from "../telemetry"

export const POLICY_ID = "folivant-privacy-policy"
export const POLICY_VERSION = TELEMETRY_POLICY_VERSION

interface PrivacyConsentOptions {
  file: StateFile
  appVersion: string
  /** Makes the identity under which the installation is counted; only for those who join the statistics. */
  initializeIdentity(): Promise<unknown>
}

/** Remembers that the user accepted the licence and the privacy policy in their present version. */
export class PrivacyConsent {
  /** The user has accepted in this run. It counts also where no record can be written. */
  private isAccepted = false

  constructor(private readonly options: PrivacyConsentOptions) {}

  async hasPrivacyConsent(): Promise<boolean> {
    if (this.isAccepted) return true
    const record = (await this.options.file.read().catch(() => null)) as Partial<PrivacyConsentRecord> | null
    return record?.policyId === POLICY_ID && record.policyVersion === POLICY_VERSION
  }

  /** Throws when the agreements are not accepted. Joining the usage statistics is free. */
  async writePrivacyConsent(choice: ConsentChoice): Promise<PrivacyConsentRecord> {
    if (choice?.agreementsAccepted !== true)
      throw new Error("Accept the licence agreement and the privacy policy to continue")
    const acceptedAt = new Date().toISOString()
    const record: PrivacyConsentRecord = {
      policyId: POLICY_ID,
      policyVersion: POLICY_VERSION,
      acceptedAt,
      appVersion: this.options.appVersion,
      recordType: "welcome-completed",
      telemetryConsent: choice.usage === true,
      licenseVersion: POLICY_VERSION,
    }
    if (record.telemetryConsent && (await this.hasIdentity())) {
      record.deviceIdentityVersion = "os-hash-v1"
      record.deviceIdentityInitializedAt = acceptedAt
    }
    this.isAccepted = true
    await this.options.file.write(record).catch(error => logErrorEvent("privacy.consent.unrecorded", error))
    return record
  }

  private hasIdentity() {
    return this.options.initializeIdentity().then(
      () => true,
      () => false,
    )
  }
}

/** Opens the consent that is kept in the user data folder. */
export function createPrivacyConsent({folders, version}: Application) {
  return new PrivacyConsent({
    file: new StateFile(join(folders.userData, "appConfig", "privacy-consent.json")),
    appVersion: version,
    initializeIdentity: () =>
      deviceIdentity().catch(error => {
        logErrorEvent("telemetry.device_identity.failed", error)
        throw error
      }),
  })
}
