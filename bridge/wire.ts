/**
 * How messages cross between host and page: as JSON text; where a Uint8Array stands anywhere in them, as a binary frame
 * with the length of a JSON head, the head, then the bytes that it speaks of.
 */

/** What a page says to the host. */
export type ToHost =
  | { readonly kind: 'request'; readonly id: number; readonly channel: string; readonly args: readonly unknown[] }
  /** The page has put dropped files where the host can look up their real paths, under this request's id. */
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
  /** Asks for a path as well, with this one to start from. */
  readonly path?: string
}
export type PagePromptAnswer = { readonly button: number; readonly path: string }

type Place = (string | number)[]
type Part = { readonly place: Place; readonly bytes: Uint8Array }
type Head = { readonly message: unknown; readonly parts: readonly { readonly place: Place; readonly length: number }[] }

const LENGTH_BYTES = 4
const encoder = new TextEncoder()
const decoder = new TextDecoder()

/** Answers the value with null in place of all bytes; copies only what holds some. */
function detachBytes(value: unknown, parts: Part[]): unknown {
  if (typeof value !== 'object' || value === null) return value
  if (value instanceof Uint8Array) {
    parts.push({ place: [], bytes: value })
    return null
  }
  if (ArrayBuffer.isView(value) || value instanceof ArrayBuffer) throw new TypeError('Only a Uint8Array can cross the bridge')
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
    for (const part of parts.slice(known)) part.place.unshift(key)
  }
  return copy ?? value
}

/** A binary frame comes in pieces, so that large bytes need no copy where pieces can be sent one after another. */
export function encodeMessage(message: ToHost | ToPage): string | readonly Uint8Array[] {
  const parts: Part[] = []
  const bare = detachBytes(message, parts)
  if (parts.length === 0) return JSON.stringify(message)
  const head: Head = { message: bare, parts: parts.map(({ place, bytes }) => ({ place, length: bytes.length })) }
  const headBytes = encoder.encode(JSON.stringify(head))
  const length = new Uint8Array(LENGTH_BYTES)
  new DataView(length.buffer).setUint32(0, headBytes.length)
  return [joinPieces([length, headBytes]), ...parts.map(({ bytes }) => bytes)]
}

export function joinPieces(pieces: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(pieces.reduce((sum, piece) => sum + piece.length, 0))
  let offset = 0
  for (const piece of pieces) {
    whole.set(piece, offset)
    offset += piece.length
  }
  return whole
}

/** The bytes in the answer are views of the frame. Throws on a malformed frame. */
export function decodeMessage(frame: string | Uint8Array): unknown {
  if (typeof frame === 'string') return JSON.parse(frame)
  const headEnd = LENGTH_BYTES + new DataView(frame.buffer, frame.byteOffset, frame.byteLength).getUint32(0)
  const { message, parts } = JSON.parse(decoder.decode(frame.subarray(LENGTH_BYTES, headEnd))) as Head
  let offset = headEnd
  for (const { place, length } of parts) {
    if (offset + length > frame.length) throw new RangeError('A message is shorter than it says')
    let holder = message as Record<string, unknown>
    place.forEach((key, depth) => {
      // Own properties only: a forged place must not reach a prototype.
      if (typeof holder !== 'object' || holder === null || !Object.hasOwn(holder, key)) throw new RangeError('A message names a place that it lacks')
      if (depth < place.length - 1) holder = holder[key] as Record<string, unknown>
      else holder[key] = new Uint8Array(frame.buffer, frame.byteOffset + offset, length)
    })
    offset += length
  }
  return message
}
