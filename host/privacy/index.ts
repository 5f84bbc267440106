export {createPrivacyConsent} from "./consent"
export {registerPrivacyIpc} from "./requests"
