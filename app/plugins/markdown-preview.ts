import {registerMarkdownPreviewRenderer} from "../../packages/plugin-core"

/** Lets plugins show Markdown as the application does. The renderer loads on first use. */
export function provideMarkdownPreview() {
  registerMarkdownPreviewRenderer(async (markdown, options) => {
    const {renderQzMarkdownPreview} = await import("../../editor/preview")
    return renderQzMarkdownPreview(markdown, options)
  })
}
