/**
 * Bare H.264 as pictures. They are stored in the order in which they are decoded; a number in each tells when it is
 * shown, which a player wants to be told from outside.
 */
import { bitReader } from './bit-reader.ts'

type H264Picture = {
  readonly bytes: Uint8Array
  /** True if the picture can be decoded without any other, so that a player can begin here. */
  readonly isKey: boolean
  /** Its index in the order in which the pictures are shown. */
  readonly showingIndex: number
}

type Settings = {
  readonly codec: string
  readonly hasColourPlanes: boolean
  readonly frameNumberBits: number
  /** How many bits tell when a picture is shown. It is absent if pictures are shown in the order in which they are decoded. */
  readonly orderBits?: number
  readonly framesOnly: boolean
}

type Slice = {
  readonly isFirst: boolean
  readonly isKey: boolean
  readonly isReference: boolean
  readonly frameNumber: number
  /** Interlaced pictures may come as two fields. */
  readonly field?: 'top' | 'bottom'
  readonly order?: number
}

/** A picture begins with its messages and settings, before its first slice; `isWhole` says that its second field has come. */
type Found = { readonly start: number; slice?: Slice; isWhole?: boolean }

const SLICE = 1
const KEY_SLICE = 5
const SETTINGS = 7
/** Messages, settings and marks: they stand before the slices of their picture. */
const BEFORE_SLICES: ReadonlySet<number> = new Set([6, SETTINGS, 8, 9, 14, 15])
/** Profiles whose settings also describe colours. */
const WITH_COLOURS: ReadonlySet<number> = new Set([44, 83, 86, 100, 110, 118, 122, 128, 134, 135, 138, 139, 244])
const LONGEST_HEAD = 1024

/** Cuts a stream into its pictures. Fails when there is none that a player can begin with. */
export function h264Pictures(stream: Uint8Array): { readonly codec: string; readonly pictures: readonly H264Picture[] } {
  let settings: Settings | undefined
  const found: Found[] = []
  for (const { start, body } of eachUnit(stream)) {
    const type = stream[body]! & 31
    if (type === SETTINGS) settings ??= readSettings(stream.subarray(body + 1, body + LONGEST_HEAD))
    const last = found.at(-1)
    if (BEFORE_SLICES.has(type)) {
      if (!last || last.slice) found.push({ start })
    } else if (settings && (type === SLICE || type === KEY_SLICE)) {
      const slice = readSlice(stream.subarray(body, body + LONGEST_HEAD), settings)
      if (last && !last.slice) last.slice = slice
      else if (last?.slice && slice.isFirst && isOtherField(last.slice, slice) && !last.isWhole) last.isWhole = true
      else if (slice.isFirst) found.push({ start, slice })
    }
  }
  const firstKey = found.findIndex(({ slice }) => slice?.isKey)
  if (!settings || firstKey === -1) throw new Error('The stream has no picture to begin with')
  const showingIndices = showingOrder(found.map(({ slice }) => slice), settings)
  const pictures = found.map(({ start, slice }, index) => ({
    bytes: stream.subarray(start, found[index + 1]?.start),
    isKey: slice?.isKey ?? false,
    showingIndex: showingIndices[index]! - firstKey,
  }))
  return { codec: settings.codec, pictures: pictures.slice(firstKey) }
}

/** Each part of the stream stands behind two or more zeros and a one. */
function* eachUnit(stream: Uint8Array): Generator<{ readonly start: number; readonly body: number }, void> {
  for (let one = stream.indexOf(1, 2); one !== -1; one = stream.indexOf(1, one + 1)) {
    if (stream[one - 1] === 0 && stream[one - 2] === 0 && one + 1 < stream.length) yield { start: one - 2, body: one + 1 }
  }
}

function isOtherField(first: Slice, second: Slice): boolean {
  return first.field !== undefined && second.field !== undefined && first.field !== second.field && first.frameNumber === second.frameNumber
}

function readSettings(unit: Uint8Array): Settings {
  const codec = `avc1.${[0, 1, 2].map((at) => (unit[at] ?? 0).toString(16).padStart(2, '0')).join('')}`
  const { bits, golomb } = bitReader(unit.subarray(3))
  golomb()
  let hasColourPlanes = false
  if (WITH_COLOURS.has(unit[0]!)) {
    const sampling = golomb()
    if (sampling === 3) hasColourPlanes = bits(1) === 1
    golomb()
    golomb()
    bits(1)
    if (bits(1) === 1) skipScaling(sampling === 3 ? 12 : 8, { bits, golomb })
  }
  const frameNumberBits = golomb() + 4
  const orderType = golomb()
  const orderBits = orderType === 0 ? golomb() + 4 : undefined
  if (orderType === 1) {
    bits(1)
    golomb()
    golomb()
    for (let cycle = Math.min(golomb(), 255); cycle > 0; cycle--) golomb()
  }
  golomb()
  bits(1)
  golomb()
  golomb()
  return { codec, hasColourPlanes, frameNumberBits, orderBits, framesOnly: bits(1) === 1 }
}

function skipScaling(lists: number, { bits, golomb }: ReturnType<typeof bitReader>): void {
  for (let list = 0; list < lists; list++) {
    if (bits(1) === 0) continue
    let scale = 8
    for (let left = list < 6 ? 16 : 64; left > 0 && scale !== 0; left--) {
      const code = golomb()
      const change = code % 2 === 1 ? (code + 1) / 2 : -code / 2
      scale = (scale + change + 256) % 256
    }
  }
}

function readSlice(unit: Uint8Array, settings: Settings): Slice {
  const { bits, golomb } = bitReader(unit.subarray(1, 64))
  const isKey = (unit[0]! & 31) === KEY_SLICE
  const isFirst = golomb() === 0
  golomb()
  golomb()
  if (settings.hasColourPlanes) bits(2)
  const frameNumber = bits(settings.frameNumberBits)
  const isField = !settings.framesOnly && bits(1) === 1
  const field = isField ? (bits(1) === 1 ? 'bottom' : 'top') : undefined
  if (isKey) golomb()
  const order = settings.orderBits === undefined ? undefined : bits(settings.orderBits)
  return { isFirst, isKey, isReference: (unit[0]! & 0x60) !== 0, frameNumber, field, order }
}

/** The index of each picture in the order of showing. The number that a picture states starts anew at a key picture, and whenever its bits are used up. */
function showingOrder(slices: readonly (Slice | undefined)[], { orderBits }: Settings): readonly number[] {
  if (orderBits === undefined) return slices.map((_, index) => index)
  const range = 2 ** orderBits
  let run = 0
  let reference = 0
  const numbered = slices.map((slice, index) => {
    if (slice?.isKey) {
      run++
      reference = 0
    }
    const low = slice?.order ?? 0
    // Of all numbers that end in these bits, the one nearest to the last picture that others build on.
    const number = low + range * Math.round((reference - low) / range)
    if (slice?.isReference) reference = number
    return { index, run, number }
  })
  const showingIndices: number[] = []
  const shown = numbered.toSorted((a, b) => a.run - b.run || a.number - b.number)
  for (const [showingIndex, { index }] of shown.entries()) showingIndices[index] = showingIndex
  return showingIndices
}
