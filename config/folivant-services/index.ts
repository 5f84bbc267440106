export * from "./addresses"
export * from "./service-config"
