/**
 * Clearing the user's local data, as seen by requests that grant, extract or store: they refuse while
 * `clearingLocalData`, and after each long wait they give up when `localDataEpoch` has changed.
 */
let running = 0
let epoch = 0

export function clearingLocalData(): boolean {
  return running > 0
}

export function localDataEpoch(): number {
  return epoch
}

export async function whileClearingLocalData<T>(clear: () => Promise<T>): Promise<T> {
  running++
  epoch++
  try {
    return await clear()
  } finally {
    running--
  }
}
