export * from "./file-names"
export * from "./messages"
export * from "./preview"
export * from "./ripgrep-arguments"
