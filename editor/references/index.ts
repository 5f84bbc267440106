// The files that a document refers to: finding and reading them, showing their pictures, following their changes.
export {
  readReferenceAttributes,
  referenceAttributes,
  routeReferenceOpen,
  setReferenceAttributes,
} from "./attributes"
export {referenceCache, referenceInvalidationPlugin} from "./cache"
export {followReferences, type LoadReference} from "./follow"
export {readRendered, restoreLocalImages, showPictures, showRenderedText} from "./images"
export {
  keepLinksMarked,
  linkStatusAttributes,
  linkStatusEffect,
  markLinks,
  writtenLinkAttributes,
} from "./link-statuses"
export {normalizeReferencePath} from "./paths"
