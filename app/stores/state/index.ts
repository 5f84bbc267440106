export * from "./document-view-state"
export * from "./recent-open"
