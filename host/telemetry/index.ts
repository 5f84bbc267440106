export {deviceIdentity} from "./device-identity"
export {registerTelemetryIpc} from "./requests"
export {TELEMETRY_POLICY_VERSION, type UsageStatistics} from "./usage-statistics"
