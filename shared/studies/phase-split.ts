/** Splits a series that shows the same positions at several times into phases, one for each time. */
import type { InstanceRecord } from '../images/instance-record.ts'
import type { ImagesByPosition } from '../geometry/slices/slice-order.ts'
import { RECORDS_PER_STEP, type Steps } from '../steps.ts'

/** Heartbeats of one examination differ in length, but by no more than this factor. */
const MAX_PACE = 1.5

type Phases = readonly (readonly InstanceRecord[])[]
type TemporalKey = (instance: InstanceRecord) => number | undefined

const HOUR = 3600

/** The numbers in a record that tell times apart, the most trustworthy first. */
const TEMPORAL_KEYS: readonly TemporalKey[] = [
  (instance) => instance.temporalPositionIdentifier,
  (instance) => instance.triggerTime,
  (instance) => instance.frameReferenceTime,
]

/**
 * Times of day are the last resort. They come without a date, so an examination that goes on past midnight would seem
 * to begin with its end.
 */
const TIMES_OF_DAY: readonly TemporalKey[] = [
  (instance) => parseDicomTimeToSeconds(instance.acquisitionTime),
  (instance) => parseDicomTimeToSeconds(instance.contentTime),
]

function pastMidnight(positions: ImagesByPosition, key: TemporalKey): TemporalKey {
  if (!positions.some((images) => images.some((instance) => (key(instance) ?? 0) > 18 * HOUR))) return key
  return (instance) => {
    const time = key(instance)
    return time !== undefined && time < 6 * HOUR ? time + 24 * HOUR : time
  }
}

/**
 * The phases in order of time. All have their positions in the given order, so that a step to the next phase stays at
 * the same position. Answers undefined when the series has no phases.
 */
export function* detectPhases(positions: ImagesByPosition): Steps<Phases | undefined> {
  const count = positions[0]?.length ?? 0
  // One position at many times is a film of that slice, to be played as it is.
  if (count < 2 || positions.length < 2 || positions.some((images) => images.length !== count)) return undefined
  for (const key of TEMPORAL_KEYS) {
    const phases = yield* phasesForKey(positions, key)
    if (phases) return phases
  }
  for (const time of TIMES_OF_DAY) {
    const phases = yield* phasesForKey(positions, pastMidnight(positions, time))
    if (phases) return phases
  }
  return volumesInFiles(positions, count)
}

/**
 * A file may hold several volumes that differ in something else than time, such as two echoes. They too can only be opened one
 * by one. With fewer slices than volumes, the file is rather a film.
 */
function volumesInFiles(positions: ImagesByPosition, count: number): Phases | undefined {
  const areFrames = positions.every((images) => images.every(({ frames }) => frames))
  if (!areFrames || positions.length <= count) return undefined
  return Array.from({ length: count }, (_, volume) => positions.map((images) => images[volume]!))
}

/**
 * The n-th image of every position makes the n-th phase, provided that none of them is as late as any of the next phase:
 * slices of one phase are rarely taken at quite the same time.
 */
function* phasesForKey(positions: ImagesByPosition, key: TemporalKey): Steps<Phases | undefined> {
  const phases: { readonly instances: InstanceRecord[]; earliest: number; latest: number }[] = []
  let firstSpan: number | undefined
  for (const [index, images] of positions.entries()) {
    if (index % RECORDS_PER_STEP === 0) yield
    const timed: { instance: InstanceRecord; time: number }[] = []
    for (const instance of images) {
      const time = key(instance)
      if (time === undefined) return undefined
      timed.push({ instance, time })
    }
    timed.sort((left, right) => left.time - right.time)
    const start = timed[0]?.time ?? 0
    const span = (timed.at(-1)?.time ?? 0) - start
    firstSpan ??= span
    const pace = paceOf(firstSpan / span)
    for (const [index, { instance, time }] of timed.entries()) {
      const paced = start + (time - start) * pace
      const phase = (phases[index] ??= { instances: [], earliest: paced, latest: paced })
      phase.instances.push(instance)
      phase.earliest = Math.min(phase.earliest, paced)
      phase.latest = Math.max(phase.latest, paced)
      const before = phases[index - 1]
      if (before && before.latest >= phase.earliest) return undefined
    }
  }
  return phases.map(({ instances }) => instances)
}

/** Stretches the times of one heartbeat to the length of another, so that both are compared as shares of a beat. */
const paceOf = (ratio: number): number => (ratio <= MAX_PACE && ratio >= 1 / MAX_PACE ? ratio : 1)

/** Reads HHMMSS.FFFFFF, of which all but the hour may be missing. */
function parseDicomTimeToSeconds(text: string | undefined): number | undefined {
  const match = /^(\d\d)(?:(\d\d)(?:(\d\d)(\.\d{1,6})?)?)?$/.exec(text?.trim() ?? '')
  if (!match) return undefined
  const [hours, minutes, seconds, fraction] = match.slice(1).map((part) => Number(part ?? 0)) as [number, number, number, number]
  return hours > 23 || minutes > 59 || seconds > 60 ? undefined : hours * HOUR + minutes * 60 + seconds + fraction
}
