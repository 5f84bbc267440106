export * from "./jsonStateFile"
