/** Prepares the imaging toolkit once for the page; a failed attempt may be repeated. */
export async function ensureImagingInitialized(): Promise<void> {
  throw new Error('not built yet')
}
