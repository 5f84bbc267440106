/** The licence and the privacy policy, and the user's answer to them. */
import {request} from "../channel"

export type PolicyKind = "privacy" | "license"

export interface PolicyDocument {
  policyId: string
  policyVersion: string
  /** Markdown. */
  content: string
  /** Whether this version was accepted before. */
  accepted: boolean
}

export interface ConsentChoice {
  /** Licence and privacy policy accepted: needed to start. */
  agreementsAccepted: boolean
  /** Joining the usage statistics: free, off until chosen. */
  usage: boolean
}

export interface PrivacyConsentRecord {
  policyId: string
  policyVersion: string
  acceptedAt: string
  appVersion: string
  recordType: "welcome-completed"
  /** Whether the user joined the usage statistics. */
  telemetryConsent: boolean
  /** Only for those who joined, and only when the device could tell its identity. */
  deviceIdentityVersion?: "os-hash-v1"
  deviceIdentityInitializedAt?: string
  licenseVersion: string
}

/** Any language but "en" answers the Chinese text. */
export const getPolicy = request<[language?: string, kind?: PolicyKind], PolicyDocument>("privacy/getPolicy")
export const acceptPolicy = request<[choice: ConsentChoice], PrivacyConsentRecord>("privacy/accept")
/** The application quits. */
export const declinePolicy = request<[], void>("privacy/decline")
