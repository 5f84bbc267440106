/*
 * Shows an image in an overlay by mounting the zoomable canvas into its stage; closing the overlay
 * also destroys the canvas.
 */
import {createImageViewerCanvas} from "./image-canvas"
import {openViewerOverlay, type ViewerOverlay} from "./overlay"

interface LightboxOptions {
  src: string
  caption?: string
  locale?: string
  onClose?(): void
}

/** Shows an image enlarged. */
export const openLightbox = ({src, caption, locale, onClose}: LightboxOptions): ViewerOverlay =>
  openViewerOverlay({
    caption,
    locale,
    onClose,
    mount: element => createImageViewerCanvas({element, src, caption, locale}),
  })
