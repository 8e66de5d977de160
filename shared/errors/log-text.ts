import { FOLDERS_AND_NAME } from './error-text.ts'

/** In the order in which they are looked for. Where a path ends is clear only in quotes: otherwise too much goes rather than too little. */
const PATHS: readonly RegExp[] = [
  // An apostrophe in a name is followed by more of it.
  /(?<=(['"]))(?:[a-z]:)?[\\/][^\r\n]*?[\\/][^\r\n]*?(?=\1(?!\w))/gi,
  /[a-z]:\\(?:[^\\:*?"<>|\r\n]+\\)*[^\\:*?"<>|\r\n]*/gi,
  new RegExp(`(?<![\\w.])/${FOLDERS_AND_NAME}`, 'g'),
  /\/[^\s'"<>|/]+(?:\/[^\s'"<>|/]+)+/g,
]

const keepLastName = (path: string): string => `[redacted]/${path.split(/[\\/]/).at(-1)}`

/** A line for the log without the way to a user's files: folders often carry the patient's name. */
export function redactLogText(text: string): string {
  return PATHS.reduce((line, path) => line.replace(path, keepLastName), text)
}
