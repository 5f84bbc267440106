const entities: Record<string, string> = {"&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;"}

/** Escapes text for element content and for attribute values in double quotes. */
export const escapeHtmlText = (text: string) => text.replace(/[&<>"]/g, character => entities[character]!)
