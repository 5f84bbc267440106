/** A tool of the left sidebar. */
export type ActivityEntry = "Local" | "Feedback" | "Setting"
