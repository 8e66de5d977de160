/**
 * Blanks whatever in an error could tell of a user, a patient or a file, before it leaves the machine in an
 * anonymous report. Host and pages share it, and a text from the host passes it twice.
 */
export const MAX_MESSAGE = 160
const MAX_STACK = 300
const MAX_FRAMES = 3

/**
 * Matches the folders and the name of a file. Names may hold spaces, as patients' folders do, as long as another slash
 * follows.
 */
export const FOLDERS_AND_NAME = String.raw`(?!\s)(?:[^'"<>|/\r\n]*[^\s'"<>|/]/)+[^\s'"<>|/]+`

const BLANKED: readonly RegExp[] = [
  // The system's own file errors quote the path. Everything between the quotes goes, whatever it holds.
  /(['"])(?:[a-z]:[\\/]|\\\\|\/[^/'"\r\n]+\/)[^\r\n]*\1/gi,
  /file:\/\/[^\s)'"<>]+/gi,
  /https?:\/\/[^\s)'"<>]+/gi,
  // The lookbehind keeps a long text without an "@" from being searched again from each letter.
  /(?<![\w.%+-])[\w.%+-]+@[a-z0-9.-]+\.[a-z]{2,}/gi,
  // A Windows path reaches from a drive or a network share to the end of the line or to the next character that no name
  // can hold.
  /(?:[a-z]:\\|\\\\)(?:[^\\:*?"<>|\r\n]+\\)*[^\\:*?"<>|\r\n]*/gi,
  new RegExp(`[a-z]:/${FOLDERS_AND_NAME}`, 'gi'),
  new RegExp(`/${FOLDERS_AND_NAME}`, 'g'),
  /['"][^'"]+\.[a-z0-9]{1,8}['"]/gi,
  // DICOM UIDs
  /\d+(?:\.\d+){3,}/g,
  /\d{6,}/g,
]

export function sanitizeErrorText(value: unknown): string | undefined {
  if (value === null || value === undefined) return undefined
  try {
    const blanked = BLANKED.reduce((text, pattern) => text.replace(pattern, ' '), String(value))
    return blanked.replace(/\s+/g, ' ').trim().slice(0, MAX_MESSAGE) || undefined
  } catch {
    // Some values cannot be made into a text, such as an object without a prototype.
    return undefined
  }
}

/** The file's name and the line; the column, the folders and any query are dropped. */
function fileAndLine(location: string): string | undefined {
  if (location.startsWith('node:')) return undefined
  const [, path, line] = /^(.+?):(\d+)(?::\d+)?$/.exec(location.trim()) ?? []
  const file = path?.split(/[?#]/, 1)[0]?.split(/[\\/]/).at(-1)
  return file && `${file}:${line}`
}

function shapeStackFrame(stackLine: string): string | undefined {
  const line = stackLine.trim()
  const [, name, location] =
    /^at\s+(?:async\s+)?(?:(.+?)\s+)?\((.+)\)$/.exec(line) ??
    /^at\s+(?:async\s+)?()(.+)$/.exec(line) ??
    // White space must not match here, or a line of the message could pass for a frame.
    /^([^@\s]*)@(\S+)$/.exec(line) ??
    []
  const source = location && fileAndLine(location)
  if (!source) return undefined
  const isAnonymous = !name || name === '<anonymous>' || name === 'Object.<anonymous>' || /[\\/]/.test(name)
  return `${isAnonymous ? 'anonymous' : name}@${source}`
}

export function sanitizeErrorStack(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  const frames: string[] = []
  for (const line of value.split('\n')) {
    const frame = shapeStackFrame(line)
    if (frame && frames.push(frame) === MAX_FRAMES) break
  }
  return frames.join('\n').slice(0, MAX_STACK) || undefined
}
