/**
 * How messages cross between host and page: a JSON text, then the bytes it speaks of, each in a frame of its own, which
 * nobody has to copy. A Uint8Array may stand anywhere in a message and never becomes text; so may a Float32Array.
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
  /** Null when the user only wants to look into the folder of this name, or into the one above. */
  readonly button: number | null
  readonly name?: string | null
  /** As it stands in the field. */
  readonly path: string
}

type Place = (string | number)[]
type Part = { readonly place: Place; readonly bytes: Uint8Array<ArrayBuffer>; readonly isFloats: boolean }
type Head = {
  readonly message: unknown
  readonly places: readonly Place[]
  /** Which of the places hold 32-bit floats; little-endian, as every machine that runs a browser. */
  readonly floats: readonly number[]
}

/** Answers the value with null in place of all bytes; copies only what holds some. */
function detachBytes(value: unknown, parts: Part[]): unknown {
  if (typeof value !== 'object' || value === null) return value
  const isFloats = value instanceof Float32Array
  if (isFloats || value instanceof Uint8Array) {
    const bytes = isFloats ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength) : value
    parts.push({ place: [], bytes: bytes as Uint8Array<ArrayBuffer>, isFloats })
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
    for (const part of parts.slice(known)) part.place.unshift(key)
  }
  return copy ?? value
}

export type Frame = string | Uint8Array<ArrayBuffer>

export function encodeMessage(message: ToHost | ToPage): readonly Frame[] {
  const parts: Part[] = []
  const head: Head = {
    message: detachBytes(message, parts),
    places: parts.map(({ place }) => place),
    floats: parts.flatMap(({ isFloats }, index) => (isFloats ? [index] : [])),
  }
  return [JSON.stringify(head), ...parts.map(({ bytes }) => bytes)]
}

/** Floats must begin at a multiple of four, which the bytes of a frame need not do. */
function floatsOf(bytes: Uint8Array): Float32Array {
  const { buffer, byteOffset, byteLength } = bytes.byteOffset % 4 === 0 ? bytes : bytes.slice()
  return new Float32Array(buffer, byteOffset, byteLength / 4)
}

function attachBytes(message: unknown, place: Place, bytes: Uint8Array | Float32Array): void {
  let holder = message as Record<string, unknown>
  for (const [depth, key] of place.entries()) {
    // Own properties only: a forged place must not reach a prototype.
    if (typeof holder !== 'object' || holder === null || !Object.hasOwn(holder, key)) throw new RangeError('A message names a place that it lacks')
    if (depth < place.length - 1) holder = holder[key] as Record<string, unknown>
    else holder[key] = bytes
  }
}

/** Takes the frames as they arrive and hands on each message once it is whole. Throws on what is none. */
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
      const place = head?.places[index]
      if (!place) throw new RangeError('Bytes without a message')
      attachBytes(head!.message, place, head!.floats.includes(index) ? floatsOf(frame) : frame)
    }
    if (attached < head!.places.length) return
    const message = head!.message as Message
    head = undefined
    receive(message)
  }
}
