export {createPrivacyConsent, type PrivacyConsent} from "./consent"
export {registerPrivacyIpc} from "./requests"
