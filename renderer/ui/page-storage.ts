/** What the user has seen, accepted or sent stays with the pages, over all starts. None of it is worth a failure. */

/** Null where nothing is stored, and nothing at all where that cannot be told. */
export function readStored(key: string): string | null | undefined {
  try {
    return localStorage.getItem(key)
  } catch {
    return undefined
  }
}

/** Answers whether it will be there at the next start. */
export function writeStored(key: string, value: string): boolean {
  try {
    localStorage.setItem(key, value)
    return true
  } catch (error) {
    console.warn('This holds for this window only:', key, error)
    return false
  }
}

export const isMarked = (key: string): boolean => readStored(key) === '1'
export const mark = (key: string): boolean => writeStored(key, '1')
