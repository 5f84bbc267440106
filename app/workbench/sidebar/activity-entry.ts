/** A tool of the left sidebar. */
export type ActivityEntry = "Local" | "Search" | "Feature" | "Theme" | "Feedback" | "Setting"
