export * from "./page-bridge"
export * from "./page-slot"
export * from "./shared-events"
