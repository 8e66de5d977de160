/** Lets the next volume of a series show what was drawn on the planes of the last. */
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { parentSeriesUid } from '#shared/studies/series-queries.ts'

/** The middle image of each series when it first had a volume. */
const middles: string[] = []

/**
 * The frame of reference of all volumes of a series. When the series turns out to have phases, the one with its middle image keeps it: any other
 * image may be the only one of another phase that was known.
 */
export function spaceOf(seriesInstanceUID: string, instances: readonly InstanceRecord[]): string {
  const series = parentSeriesUid(seriesInstanceUID)
  // A better copy of an image has another path.
  const images = instances.flatMap(({ sopInstanceUID, filePath, instanceNumber, frames = [{ frame: 0 }] }) =>
    frames.map(({ frame }) => [series, sopInstanceUID ?? filePath, instanceNumber, frame].join(' ')))
  const known = middles.find((middle) => images.includes(middle))
  if (known) return known
  const middle = images[Math.floor(images.length / 2)]!
  middles.push(middle)
  return middle
}
