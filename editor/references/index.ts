// The files that a document refers to: finding and reading them, showing their pictures, following their changes.
export {
  readReferenceAttributes,
  referenceAttributes,
  referenceHref,
  routeReferenceOpen,
  setReferenceAttributes,
} from "./attributes"
export {documentDirectory, referenceCache, referenceInvalidationPlugin} from "./cache"
export {followReferences, type LoadReference} from "./follow"
export {bindLocalImage, restoreLocalImages, showRenderedText} from "./images"
export {keepLinksMarked, linkStatusAttributes, linkStatusEffect, markLinks} from "./link-statuses"
export {normalizeReferencePath} from "./paths"
