/** Splits a series that shows the same positions several times into phases, one for each time or kind of image. */
import type { InstanceRecord } from '../images/instance-record.ts'
import type { ImagesByPosition } from '../geometry/slices/slice-order.ts'
import { RECORDS_PER_STEP, type Steps } from '../steps.ts'

/** Heartbeats of one examination differ in length, but by no more than this factor. */
const MAX_PACE = 1.5
/** The longest step between the images of a heartbeat, as a multiple of the shortest. Times may be rounded. */
const MAX_UNEVENNESS = 1.2

type Phases = {
  readonly images: readonly (readonly InstanceRecord[])[]
  /** Whether nothing but time tells them apart, as before and after contrast. */
  readonly isTimeAlone: boolean
}
/** A number in a record that tells the images of one position apart. */
type Key = (instance: InstanceRecord) => number | undefined

const HOUR = 3600

/** The most trustworthy times first. */
const TIMES: readonly Key[] = [
  (instance) => instance.temporalPositionIdentifier,
  (instance) => instance.triggerTime,
  (instance) => instance.frameReferenceTime,
]

/**
 * Times of day are the last resort. They come without a date, so an examination that goes on past midnight would seem
 * to begin with its end.
 */
const TIMES_OF_DAY: readonly Key[] = [
  (instance) => parseDicomTimeToSeconds(instance.acquisitionTime),
  (instance) => parseDicomTimeToSeconds(instance.contentTime),
]

/** Images that were taken together, such as the echoes of one slice, differ in these. */
const KINDS: readonly Key[] = [(instance) => instance.diffusionBValue, (instance) => instance.echoTime]

/**
 * Some scanners put magnitude and phase, or water and fat, into one series, and compute one after the other. Images of diffusion differ in
 * strength or direction, which many files tell only in fields of their maker.
 */
const differInTimeAlone = (a: InstanceRecord, b: InstanceRecord): boolean =>
  !a.imageType?.includes('DIFFUSION') && String(a.imageType) === String(b.imageType) && a.sequenceName === b.sequenceName
  && KINDS.every((kind) => kind(a) === kind(b))

const byNumber: Key = (instance) => instance.instanceNumber

/** Of a series in which fewer positions than this share were taken again, a few slices were only repeated. */
const REPEATED_SHARE = 0.25

function pastMidnight(positions: ImagesByPosition, key: Key): Key {
  if (!positions.some((images) => images.some((instance) => (key(instance) ?? 0) > 18 * HOUR))) return key
  return (instance) => {
    const time = key(instance)
    return time !== undefined && time < 6 * HOUR ? time + 24 * HOUR : time
  }
}

/** Whether some positions have more images than others. While files are still being read, that says nothing. */
export const isUneven = (positions: ImagesByPosition): boolean => positions.some((images) => images.length !== positions[0]!.length)

/** How many images a position has that lacks none. */
function countPhases(positions: ImagesByPosition): number {
  const counts = positions.map((images) => images.length).toSorted((a, b) => b - a)
  return counts[Math.ceil(counts.length * REPEATED_SHARE) - 1] ?? 0
}

/**
 * The phases in order of time. All have their positions in the given order, so that a step to the next phase stays at
 * the same position. Answers undefined when the series has no phases.
 */
export function* detectPhases(positions: ImagesByPosition): Steps<Phases | undefined> {
  const count = countPhases(positions)
  // One position at many times is a film of that slice, to be played as it is.
  if (count < 2 || positions.length < 2) return undefined
  for (const time of [...TIMES, ...TIMES_OF_DAY]) {
    const images = yield* phasesForKey(positions, count, TIMES_OF_DAY.includes(time) ? pastMidnight(positions, time) : time)
    const isTimeAlone = images?.every(([first]) => first && differInTimeAlone(first, images[0]![0]!)) ?? false
    if (images) return { images, isTimeAlone }
  }
  // With fewer slices than volumes, this is rather a film.
  const others = positions.length > count ? [...KINDS, byNumber] : KINDS
  for (const key of others) {
    const images = yield* phasesForKey(positions, count, key)
    if (images) return { images, isTimeAlone: false }
  }
  const images = positions.length > count ? volumesInTurn(positions, count) : undefined
  return images && { images, isTimeAlone: false }
}

/**
 * Volumes may differ in something that no file tells, and may have been numbered slice after slice. They too can only be opened one by
 * one. The images of each position stand in the order of their numbers, and frames in that of their file.
 */
function volumesInTurn(positions: ImagesByPosition, count: number): Phases['images'] | undefined {
  const isInOrder = (images: readonly InstanceRecord[]) =>
    images.length === count && (images.every(({ frames }) => frames) || new Set(images.map(byNumber).filter((number) => number !== undefined)).size === count)
  return positions.every(isInOrder) ? Array.from({ length: count }, (_, volume) => positions.map((images) => images[volume]!)) : undefined
}

type Timed = { readonly instance: InstanceRecord; readonly time: number }

/** The images of a position in order of time. Undefined if one of them has none. */
function timesAt(images: readonly InstanceRecord[], key: Key): readonly Timed[] | undefined {
  const timed: Timed[] = []
  for (const instance of images) {
    const time = key(instance)
    if (time === undefined) return undefined
    timed.push({ instance, time })
  }
  return timed.toSorted((left, right) => left.time - right.time)
}

/** From when to when the images of a phase were taken. */
type Span = { earliest: number; latest: number }

/**
 * Positions that have all their images tell when each phase was taken. The n-th image of every such position belongs to the n-th phase,
 * provided that none of them is as late as any of the next phase: slices of one phase are rarely taken at quite the same time. Where
 * files are missing, or a slice was repeated, the times tell to which phase each image belongs.
 */
function* phasesForKey(positions: ImagesByPosition, count: number, key: Key): Steps<Phases['images'] | undefined> {
  const spans: Span[] = []
  const timed: (readonly Timed[])[] = []
  let usualStep: number | undefined
  for (const [index, images] of positions.entries()) {
    if (index % RECORDS_PER_STEP === 0) yield
    const found = timesAt(images, key)
    if (!found) return undefined
    timed.push(found)
    if (images.length !== count) continue
    if (isEven(found)) usualStep ??= stepOf(found, count)
    for (const [phase, { time }] of atPace(found, count, usualStep).entries()) {
      const span = (spans[phase] ??= { earliest: time, latest: time })
      span.earliest = Math.min(span.earliest, time)
      span.latest = Math.max(span.latest, time)
      const before = spans[phase - 1]
      if (before && before.latest >= span.earliest) return undefined
    }
  }
  if (spans.length === 0) return undefined
  yield
  const paced = timed.map((images) => (images.length === count ? images : atPace(images, count, usualStep)))
  widen(spans, paced.flatMap((images) => (images.length === count ? [] : images.map(({ time }) => time))))
  const phases: InstanceRecord[][] = spans.map(() => [])
  for (const images of paced) {
    let last = -1
    for (const [index, { instance, time }] of images.entries()) {
      const inTime = spans.findLastIndex(({ earliest }, phase) => phase === 0 || time >= earliest)
      // Where no pause tells the end of a phase, the next one has begun once a position comes again.
      const phase = images.length === count ? index : inTime === last && time > spans[inTime]!.latest ? inTime + 1 : Math.max(inTime, last)
      ;(phases[phase] ??= []).push(instance)
      last = phase
    }
  }
  return phases
}

/**
 * Takes the times of further images into the spans. Those between two phases belong to the one from which no long pause parts them.
 * Without such a pause they stay between.
 */
function widen(spans: readonly Span[], others: readonly number[]): void {
  const sorted = others.toSorted((a, b) => a - b)
  for (const [index, next] of spans.slice(1).entries()) {
    const span = spans[index]!
    const times = [span.latest, ...sorted.filter((time) => time > span.latest && time < next.earliest), next.earliest]
    const pauses = times.slice(1).map((time, at) => time - times[at]!)
    const [longest = 0, second = 0] = pauses.toSorted((a, b) => b - a)
    if (longest <= 2 * second) continue
    const end = pauses.indexOf(longest)
    span.latest = times[end]!
    next.earliest = times[end + 1]!
  }
}

/** The times from one image of a position to the next, the shortest first. */
const stepsOf = (images: readonly Timed[]): readonly number[] =>
  images.slice(1).map(({ time }, at) => time - images[at]!.time).toSorted((a, b) => a - b)

/** Images of a heartbeat follow each other evenly. Those before and after contrast rarely do, and have no beat to be compared by. */
function isEven(images: readonly Timed[]): boolean {
  const steps = stepsOf(images)
  return steps.at(-1)! <= steps[0]! * MAX_UNEVENNESS
}

/** The time from one image of a position to the next. Some of them may be missing, which only makes steps longer. */
function stepOf(images: readonly Timed[], count: number): number {
  const span = images.at(-1)!.time - images[0]!.time
  if (images.length === count) return span / (count - 1)
  return span / Math.round(span / stepsOf(images)[Math.floor((images.length - 2) / 2)]!)
}

/** Stretches the times of one heartbeat to the length of another, so that both are compared as shares of a beat. */
function atPace(images: readonly Timed[], count: number, usualStep: number | undefined): readonly Timed[] {
  // Two images of more do not tell how long the beat was.
  if (!usualStep || (images.length < 3 && images.length < count)) return images
  const pace = usualStep / stepOf(images, count)
  if (!(pace <= MAX_PACE && pace >= 1 / MAX_PACE)) return images
  const start = images[0]!.time
  return images.map(({ instance, time }) => ({ instance, time: start + (time - start) * pace }))
}

/** Reads HHMMSS.FFFFFF, of which all but the hour may be missing. */
function parseDicomTimeToSeconds(text: string | undefined): number | undefined {
  const match = /^(\d\d)(?:(\d\d)(?:(\d\d)(\.\d{1,6})?)?)?$/.exec(text?.trim() ?? '')
  if (!match) return undefined
  const [hours, minutes, seconds, fraction] = match.slice(1).map((part) => Number(part ?? 0)) as [number, number, number, number]
  return hours > 23 || minutes > 59 || seconds > 60 ? undefined : hours * HOUR + minutes * 60 + seconds + fraction
}
