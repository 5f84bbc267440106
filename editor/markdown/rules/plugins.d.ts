/**
 * Types plugins that are functions: each gets a parser, changes it in place and returns nothing.
 * The emoji plugin also takes optional settings.
 */
declare module "markdown-it-mark" {
  const plugin: (md: import("markdown-it").MarkdownIt) => void
  export default plugin
}

declare module "markdown-it-sub" {
  const plugin: (md: import("markdown-it").MarkdownIt) => void
  export default plugin
}

declare module "markdown-it-sup" {
  const plugin: (md: import("markdown-it").MarkdownIt) => void
  export default plugin
}

declare module "markdown-it-emoji" {
  interface EmojiOptions {
    defs?: Record<string, string>
    shortcuts?: Record<string, string | string[]>
    enabled?: string[]
  }
  export const full: (md: import("markdown-it").MarkdownIt, options?: EmojiOptions) => void
}

declare module "markdown-it-emoji/lib/data/full.mjs" {
  // Partial makes every lookup possibly undefined, so callers have to handle a name that has no
  // character.
  const characters: Partial<Record<string, string>>
  export default characters
}
