import { FOLDERS_AND_NAME } from './error-text.ts'

/**
 * Patterns of paths, in the order in which they are applied. Where a path ends is clear only in quotes: elsewhere too
 * much is blanked rather than too little.
 */
const PATHS: readonly RegExp[] = [
  // A quote that a letter follows is an apostrophe in a name and does not end the path.
  /(?<=(['"]))(?:[a-z]:)?[\\/][^\r\n]*?[\\/][^\r\n]*?(?=\1(?!\w))/gi,
  /[a-z]:\\(?:[^\\:*?"<>|\r\n]+\\)*[^\\:*?"<>|\r\n]*/gi,
  new RegExp(`(?<![\\w.])/${FOLDERS_AND_NAME}`, 'g'),
  /\/[^\s'"<>|/]+(?:\/[^\s'"<>|/]+)+/g,
]

const keepLastName = (path: string): string => `[redacted]/${path.split(/[\\/]/).at(-1)}`

/** Blanks the folders of every path in a line for the log, since folders often carry the patient's name. */
export function redactLogText(text: string): string {
  return PATHS.reduce((line, path) => line.replace(path, keepLastName), text)
}
