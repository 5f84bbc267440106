export * from "./builtinPlugins"
export * from "./themes"
