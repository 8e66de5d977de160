/**
 * How messages cross between host and page. Any value in a message may be a Uint8Array or a Float32Array. The message itself
 * crosses as a JSON text, followed by the bytes of each array in a frame of its own, which need not be copied or encoded.
 */

/** What a page says to the host. */
export type ToHost =
  | { readonly kind: 'request'; readonly id: number; readonly channel: string; readonly args: readonly unknown[] }
  /** The page has kept dropped files under this request's id, where the host finds their real paths. */
  | { readonly kind: 'droppedFiles'; readonly id: number }
  /** The page and its scripts have loaded. */
  | { readonly kind: 'loaded' }
  | { readonly kind: 'focus'; readonly focused: boolean }
  | { readonly kind: 'resized' }

/** What the host says to a page. */
export type ToPage =
  | { readonly kind: 'reply'; readonly id: number; readonly value?: unknown }
  | { readonly kind: 'refusal'; readonly id: number; readonly message: string }
  | { readonly kind: 'event'; readonly channel: string; readonly payload?: unknown }

/** A question of the host that a page shows where the system has no dialogs. */
export type PagePrompt = {
  readonly title: string
  readonly message: string
  readonly buttons: readonly string[]
  /** Asks for a folder as well. */
  readonly folder?: FolderChoice
}

export type FolderChoice = {
  /** What the user has chosen so far; empty at first. */
  readonly path: string
  /** What to write into the empty field. */
  readonly hint: string
  readonly problem: string
  /** The folder above the one whose folders are shown; null at the top. */
  readonly above: string | null
  readonly names: readonly string[]
}

export type PagePromptAnswer = {
  /** Null when the user only opens a folder to see what is in it: the one of this name, or the one above when it is null. */
  readonly button: number | null
  readonly name?: string | null
  /** The text of the field. */
  readonly path: string
}

/** The keys that lead from the message to a value in it. */
type KeyPath = (string | number)[]
type Part = { readonly keyPath: KeyPath; readonly bytes: Uint8Array<ArrayBuffer>; readonly isFloats: boolean }
type Head = {
  readonly message: unknown
  readonly keyPaths: readonly KeyPath[]
  /** The indices of the key paths that lead to 32-bit floats. These are little-endian, as on every machine that runs a browser. */
  readonly floats: readonly number[]
}

/** Answers the value with null instead of its bytes, which go into `parts`. Copies only lists and records that hold bytes. */
function detachBytes(value: unknown, parts: Part[]): unknown {
  if (typeof value !== 'object' || value === null) return value
  const isFloats = value instanceof Float32Array
  if (isFloats || value instanceof Uint8Array) {
    const bytes = isFloats ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength) : value
    parts.push({ keyPath: [], bytes: bytes as Uint8Array<ArrayBuffer>, isFloats })
    return null
  }
  if (ArrayBuffer.isView(value) || value instanceof ArrayBuffer) throw new TypeError('Only bytes and 32-bit floats can cross the bridge')
  const source = value as Record<string, unknown>
  let copy: Record<string, unknown> | undefined
  for (const key of Object.keys(source)) {
    const inner = source[key]
    if (typeof inner !== 'object' || inner === null) continue
    const known = parts.length
    const detached = detachBytes(inner, parts)
    if (detached === inner) continue
    copy ??= (Array.isArray(value) ? [...value] : { ...value }) as Record<string, unknown>
    copy[key] = detached
    for (const part of parts.slice(known)) part.keyPath.unshift(key)
  }
  return copy ?? value
}

export type Frame = string | Uint8Array<ArrayBuffer>

export function encodeMessage(message: ToHost | ToPage): readonly Frame[] {
  const parts: Part[] = []
  const head: Head = {
    message: detachBytes(message, parts),
    keyPaths: parts.map(({ keyPath }) => keyPath),
    floats: parts.flatMap(({ isFloats }, index) => (isFloats ? [index] : [])),
  }
  return [JSON.stringify(head), ...parts.map(({ bytes }) => bytes)]
}

/** Floats must begin at a multiple of four, which the bytes of a frame need not do. */
function floatsOf(bytes: Uint8Array): Float32Array {
  const { buffer, byteOffset, byteLength } = bytes.byteOffset % 4 === 0 ? bytes : bytes.slice()
  return new Float32Array(buffer, byteOffset, byteLength / 4)
}

function attachBytes(message: unknown, keyPath: KeyPath, bytes: Uint8Array | Float32Array): void {
  let holder = message as Record<string, unknown>
  for (const [depth, key] of keyPath.entries()) {
    // Own properties only, so that a forged message cannot reach a prototype.
    if (typeof holder !== 'object' || holder === null || !Object.hasOwn(holder, key)) throw new RangeError('A message names a key that it lacks')
    if (depth < keyPath.length - 1) holder = holder[key] as Record<string, unknown>
    else holder[key] = bytes
  }
}

/** Takes frames as they arrive, and passes on each message once it is complete. Throws when the frames make no message. */
export function createMessageReader<Message extends ToHost | ToPage>(receive: (message: Message) => void): (frame: Frame) => void {
  let head: Head | undefined
  let attached = 0
  return (frame) => {
    if (typeof frame === 'string') {
      if (head) throw new RangeError('A message is shorter than it says')
      head = JSON.parse(frame) as Head
      attached = 0
    } else {
      const index = attached++
      const keyPath = head?.keyPaths[index]
      if (!keyPath) throw new RangeError('Bytes without a message')
      attachBytes(head!.message, keyPath, head!.floats.includes(index) ? floatsOf(frame) : frame)
    }
    if (attached < head!.keyPaths.length) return
    const message = head!.message as Message
    head = undefined
    receive(message)
  }
}
