import { parseDicomLimitCode } from '#shared/limits.ts'
import type { LoadErrorKey } from './series-loader.ts'

/** The toolkit's loader wraps what went wrong. */
export function messageOf(error: unknown): string {
  const inner = typeof error === 'object' && error !== null && 'error' in error ? error.error : error
  return inner instanceof Error ? inner.message : String(inner)
}

export function loadErrorKey(error: unknown): LoadErrorKey {
  const message = messageOf(error)
  return parseDicomLimitCode(message) ?? (message.includes('PATH_NOT_GRANTED') ? 'pathNotAllowed' : 'failedLoad')
}

const WINDOWS_PATH = /[A-Za-z]:\\(?:[^\\:*?"<>|\r\n]+\\)+([^\\:*?"<>|\r\n]+)/g
const SLASH_PATH = /\/(?:[^\s'"<>|/]+\/)+([^\s'"<>|/]+)/g

/** Folder names often carry the patient's. */
export function redactLogText(text: string): string {
  return text.replace(WINDOWS_PATH, '[redacted]/$1').replace(SLASH_PATH, '[redacted]/$1')
}
