/** Runs in the page as text, so it must not refer to anything outside itself. */
export const settle = `async () => {
  const imageLimit = 6000
  const fontLimit = 2000
  const atMost = (limit, work) => Promise.race([work, new Promise(done => setTimeout(done, limit))])
  const ready = image => {
    image.loading = "eager"
    return image.decode().catch(() => {}) // a broken image holds nothing up
  }
  await atMost(imageLimit, Promise.all(Array.from(document.images, ready)))
  await atMost(fontLimit, document.fonts.ready)
  await new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)))
}`
