const WINDOWS_PATH = /[a-z]:\\(?:[^\\:*?"<>|\r\n]+\\)*[^\\:*?"<>|\r\n]*/gi
const SLASH_PATH = /\/[^\s'"<>|/]+(?:\/[^\s'"<>|/]+)+/g

const keepLastName = (path: string): string => `[redacted]/${path.split(/[\\/]/).at(-1)}`

/** A line for the log without the way to a user's files: folders often carry the patient's name. */
export function redactLogText(text: string): string {
  return text.replace(WINDOWS_PATH, keepLastName).replace(SLASH_PATH, keepLastName)
}
