/** Percent-encodes an address, leaving its separators. Half a surrogate pair becomes U+FFFD instead of an error. */
export const encodeAddress = (address: string) => encodeURI(address.replace(/\p{Surrogate}/gu, "\ufffd"))
