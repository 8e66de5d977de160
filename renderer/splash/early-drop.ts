/** What the user drops on the greeting, which is on screen before any of the page's modules. `public/before-paint.js` holds it until then. */
declare global {
  var earlyDrop: { files: readonly File[]; readonly listening: AbortController } | undefined
}

/** Answers the files that were dropped last. From now on the caller has to listen himself. */
export function takeEarlyDrop(): readonly File[] {
  const early = globalThis.earlyDrop
  early?.listening.abort()
  globalThis.earlyDrop = undefined
  return early?.files ?? []
}
