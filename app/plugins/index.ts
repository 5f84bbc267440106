export * from "./builtin-plugins"
export * from "./themes"
