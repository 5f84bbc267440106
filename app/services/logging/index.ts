export * from "./diagnostics"
export * from "./operations"
