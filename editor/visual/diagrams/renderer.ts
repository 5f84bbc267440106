export interface DiagramRenderOptions {
  /** Base address of the service that draws PlantUML. */
  plantumlServer: string
  locale?: string
  /** The drawing will be copied as soon as it is there: nothing may grow or move into its place. */
  isStill?: boolean
  signal: AbortSignal
}

/** Releases what a drawing holds. */
export type DiagramCleanup = () => void

/**
 * Draws a source into an empty element that is in the page, or will be. Throws what the user is to read. Answers, or
 * promises, a `DiagramCleanup` if there is something to release.
 */
export type DiagramRenderer = (target: HTMLElement, source: string, options: DiagramRenderOptions) => unknown

/** Draws a source as a picture into an empty element in the page that has its final width. Throws what the user is to read. */
export type PictureRenderer = (
  target: HTMLElement,
  source: string,
  options: Pick<DiagramRenderOptions, "isStill">,
) => void | Promise<void>
