export {deviceIdentity} from "./device-identity"
export {registerTelemetryIpc} from "./requests"
export {createUsagePreferences, TELEMETRY_POLICY_VERSION, type UsagePreferences} from "./usage-preferences"
