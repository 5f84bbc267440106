export * from "./addresses"
export * from "./serviceConfig"
