/** A tool of the left sidebar. */
export type ActivityEntry = "Local" | "Search" | "Feedback" | "Setting"
