export * from "./json-state-file"
