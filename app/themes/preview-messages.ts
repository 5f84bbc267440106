/** What the theme tab and the preview page in it say to each other. */
const PREFIX = "folivant-theme-preview:"

/** A theme to be shown. */
export interface PreviewTheme {
  theme: string
  mode?: "light" | "dark"
  /** The address of its stylesheet; the built-in themes need none. */
  cssUrl?: string | null
  /** The version of the document-style interface that the stylesheet is written for. */
  apiVersion?: number
}

export interface PreviewMessages {
  "set-theme": PreviewTheme
  mounted: object
  applied: {theme: string}
  /** Names the theme that failed. */
  error: {theme: string; message: string}
}

export const previewMessage = <Kind extends keyof PreviewMessages>(
  kind: Kind,
  fields: PreviewMessages[Kind],
) => ({...fields, type: PREFIX + kind})

/** The fields of a message of a kind, or undefined for any other. */
export const readPreviewMessage = <Kind extends keyof PreviewMessages>(
  kind: Kind,
  data: unknown,
): PreviewMessages[Kind] | undefined =>
  (data as {type?: unknown} | null)?.type === PREFIX + kind ? (data as PreviewMessages[Kind]) : undefined
