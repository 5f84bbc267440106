export * from "./definitions"
export * from "./key-labels"
export * from "./key-texts"
