export * from "./apply-theme"
export * from "./builtin-themes"
export * from "./last-look"
