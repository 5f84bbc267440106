import {join} from "node:path"
import type {Host} from "../host"
import {logErrorEvent} from "../logging"
import {StateFile} from "../state-file"
import {deviceIdentity} from "../telemetry"
import {PrivacyConsent} from "./consent"

export {PrivacyConsent} from "./consent"
export {registerPrivacyIpc} from "./register"

/** Opens the consent that is kept in the user data folder. */
export function createPrivacyConsent({shell: {app}}: Pick<Host, "shell">) {
  return new PrivacyConsent({
    file: new StateFile(join(app.folders.userData, "appConfig", "privacy-consent.json")),
    appVersion: app.version,
    initializeIdentity: () =>
      deviceIdentity().catch(error => {
        logErrorEvent("telemetry.device_identity.failed", error)
        throw error
      }),
  })
}
