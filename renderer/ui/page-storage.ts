/** Stores what the user has seen, accepted or sent, for all pages and all starts. Nothing stored here is worth an error. */

/** Reads a stored text. Answers null if there is none, and undefined if the browser denies access to its storage. */
export function readStored(key: string): string | null | undefined {
  try {
    return localStorage.getItem(key)
  } catch {
    return undefined
  }
}

/** Stores a text, and answers whether the browser has let it. */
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
