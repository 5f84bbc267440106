export * from "./checks"
export * from "./json-state-file"
