/** A series that shows the same positions at several times: one phase for each time. */
import { pickDisplayableInstances } from './instance-predicates.ts'
import type { InstanceRecord } from './instance-record.ts'
import { orientByInstanceNumber, slicePositions } from './slice-order.ts'

/** Scanners repeat a position exactly; writers round it. No scan has slices this close together. */
const SAME_POSITION_MM = 0.02

type Phases = readonly (readonly InstanceRecord[])[]
type TemporalKey = (instance: InstanceRecord) => number | undefined

/** In the order in which they are trusted. */
const TEMPORAL_KEYS: readonly TemporalKey[] = [
  (instance) => instance.temporalPositionIdentifier,
  (instance) => instance.triggerTime,
  (instance) => instance.frameReferenceTime,
  (instance) => parseDicomTimeToSeconds(instance.acquisitionTime),
  (instance) => parseDicomTimeToSeconds(instance.contentTime),
]

/** The phases in order of time, each in display order; nothing when the series has none. */
export function detectPhases(instances: readonly InstanceRecord[]): Phases | undefined {
  const groups = groupByPosition(pickDisplayableInstances(instances))
  // One position at many times is a film of that slice, to be played as it is.
  if (!groups || groups.length < 2) return undefined
  for (const key of TEMPORAL_KEYS) {
    const phases = phasesForKey(groups, key)
    if (phases) return phases
  }
  return undefined
}

/** The images of each position; nothing unless every position has equally many, and more than one. */
function groupByPosition(instances: readonly InstanceRecord[]): InstanceRecord[][] | undefined {
  const positions = slicePositions(instances)
  if (!positions) return undefined
  const order = positions.map((_, index) => index).toSorted((a, b) => (positions[a] as number) - (positions[b] as number))
  const groups: InstanceRecord[][] = []
  const isEven = (): boolean => groups.length === 0 || (groups[0]?.length !== 1 && groups.at(-1)?.length === groups[0]?.length)
  let start = Number.NEGATIVE_INFINITY
  for (const index of order) {
    const position = positions[index] as number
    if (position - start > SAME_POSITION_MM) {
      // Most series have one image at each position and are done with here.
      if (!isEven()) return undefined
      groups.push([])
      start = position
    }
    groups.at(-1)?.push(instances[index] as InstanceRecord)
  }
  return isEven() ? groups : undefined
}

/** Every position must have been imaged at the same, all different times. */
function phasesForKey(groups: readonly InstanceRecord[][], key: TemporalKey): Phases | undefined {
  const phases: InstanceRecord[][] = []
  let times: readonly number[] | undefined
  for (const group of groups) {
    const timed: { instance: InstanceRecord; time: number }[] = []
    for (const instance of group) {
      const time = key(instance)
      if (time === undefined) return undefined
      timed.push({ instance, time })
    }
    timed.sort((left, right) => left.time - right.time)
    times ??= timed.map(({ time }) => time)
    for (const [index, { instance, time }] of timed.entries()) {
      if (time !== times[index] || time === times[index - 1]) return undefined
      ;(phases[index] ??= []).push(instance)
    }
  }
  return phases.map(orientByInstanceNumber)
}

/** HHMMSS.FFFFFF, of which all but the hour may be missing. */
function parseDicomTimeToSeconds(text: string | undefined): number | undefined {
  const match = /^(\d\d)(?:(\d\d)(?:(\d\d)(\.\d{1,6})?)?)?$/.exec(text?.trim() ?? '')
  if (!match) return undefined
  const [hours, minutes, seconds, fraction] = match.slice(1).map((part) => Number(part ?? 0)) as [number, number, number, number]
  return hours > 23 || minutes > 59 || seconds > 60 ? undefined : hours * 3600 + minutes * 60 + seconds + fraction
}
