// What shows a picture or formula enlarged. Loaded when something is to be shown.
import "./viewers.css"

export {createImageViewerCanvas, type ImageViewerCanvas, type ImageViewerOptions} from "./image-canvas"
export {openLightbox} from "./lightbox"
export {openMathViewer} from "./math-viewer"
