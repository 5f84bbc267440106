export * from "./channel"
