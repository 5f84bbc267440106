export * from "./paths"
