/** The pages' console lines in the host's own, without the way to a user's files. */
import { advancedWindowKind } from './advanced-windows.ts'

const WINDOWS_PATH = /[a-z]:\\(?:[^\\:*?"<>|\r\n]+\\)*[^\\:*?"<>|\r\n]*/gi
const SLASH_PATH = /\/[^\s'"<>|/]+(?:\/[^\s'"<>|/]+)+/g

function keepLastName(path: string): string {
  return `[redacted]/${path.split(/[\\/]/).at(-1)}`
}

export function redactLogText(text: string): string {
  return text.replace(WINDOWS_PATH, keepLastName).replace(SLASH_PATH, keepLastName)
}

/** Only warnings and errors; what a page merely tells is for its own developer tools. */
export function forwardPageConsole(pageId: number, level: 'log' | 'warn' | 'error', text: string): void {
  if (level !== 'log') console[level](`[${advancedWindowKind(pageId) ?? 'renderer'}] ${redactLogText(text)}`)
}
