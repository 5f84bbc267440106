export * from "./channel"
export * from "./documents"
