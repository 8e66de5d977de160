import { expect, it } from 'vitest'
import type { InstanceRecord } from '../images/instance-record.ts'
import { buildDicomIndex, createIndexBuilder, type DicomIndex } from './study-index.ts'

const SLICES = 20

type Image = { readonly volume: number; readonly slice: number } & Partial<InstanceRecord>
type Scan = (volume: number, slice: number) => Partial<InstanceRecord>

/** Images of each slice in each volume. Their paths tell both, from 1. */
const scan = (volumes: number, attributes: Scan, slices = SLICES): Image[] =>
  Array.from({ length: volumes * slices }, (_, at) => {
    const [volume, slice] = [Math.floor(at / slices) + 1, (at % slices) + 1]
    return { volume, slice, instanceNumber: at + 1, ...attributes(volume, slice) }
  })

const recordOf = ({ volume, slice, ...attributes }: Image): InstanceRecord => ({
  filePath: `${volume}.${slice} ${attributes.instanceNumber}`,
  studyInstanceUID: 'study', seriesInstanceUID: 'series', modality: 'MR', hasPixelData: true,
  imagePositionPatient: [0, 0, slice * 3], imageOrientationPatient: [1, 0, 0, 0, 1, 0],
  ...attributes,
})

/** Each row as the volumes that it shows and how many images it has. */
const rowsOf = ({ patients }: DicomIndex): string[] =>
  patients[0]!.studies[0]!.series.map(({ instances }) => `${[...new Set(instances.map(({ filePath }) => filePath.split('.')[0]))].toSorted().join('+')}: ${instances.length}`)

const clock = (seconds: number) => {
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60]
  return [hours, minutes, Math.floor(seconds % 60)].map((part) => String(part).padStart(2, '0')).join('') + (seconds % 1).toFixed(2).slice(1)
}
const NINE = 9 * 3600
/** Before contrast, after 30 s and after 80 s. A volume takes 6 s. */
const contrast: Scan = (volume, slice) => ({ acquisitionTime: clock(NINE + [0, 30, 80][volume - 1]! + slice * 0.3) })
/** Volumes that begin at these seconds. */
const at = (...starts: readonly number[]): Scan => (volume, slice) => ({ acquisitionTime: clock(NINE + starts[volume - 1]! + slice * 0.3) })
/** One volume after the other, without a pause, every second slice first. */
const withoutPause: Scan = (volume, slice) => ({ acquisitionTime: clock(NINE + volume * 2 + (slice % 2 ? slice - 1 : SLICES + slice - 2) * 0.05) })
/** All slices of one phase are taken in several heartbeats, which are of different length. */
const heart: Scan = (volume, slice) => ({ triggerTime: Math.round((volume - 1) * (38 + (slice % 5))), acquisitionTime: clock(NINE + slice * 10) })
/** Both kinds of each slice are taken together. */
const together: Scan = (_, slice) => ({ acquisitionTime: clock(NINE + slice), contentTime: clock(NINE + 60) })
const sliceBySlice = (volumes: number): Scan => (volume, slice) => ({ ...together(volume, slice), instanceNumber: (slice - 1) * volumes + volume })

const without = (images: readonly Image[], ...missing: readonly (readonly [volume: number, slice: number])[]) =>
  images.filter(({ volume, slice }) => !missing.some((gone) => gone[0] === volume && gone[1] === slice))
/** The first images of the scan, in the order in which they were taken. */
const stoppedAfter = (images: readonly Image[], count: number) =>
  images.toSorted((a, b) => Number(a.acquisitionTime) - Number(b.acquisitionTime)).slice(0, count)
const repeated = (slices: readonly number[], attributes: Scan): Image[] =>
  slices.map((slice) => ({ volume: 9, slice, instanceNumber: 900 + slice, ...attributes(9, slice) }))
const late: Scan = (_, slice) => ({ acquisitionTime: clock(NINE + 200 + slice * 0.3) })

const volumes = (count: number, size = SLICES) => Array.from({ length: count }, (_, at) => `${at + 1}: ${size}`)

it.each<[name: string, images: readonly Image[], rows: readonly string[]]>([
  ['three times of contrast', scan(3, contrast), volumes(3)],
  ['b-values that no attribute tells apart', scan(2, together), volumes(2)],
  ['b-values that were numbered slice by slice', scan(2, sliceBySlice(2)), volumes(2)],
  ['b-values whose numbers begin anew', scan(2, (volume, slice) => ({ ...together(volume, slice), instanceNumber: slice, diffusionBValue: volume * 500 })), volumes(2)],
  ['images that only their order in the folder tells apart', scan(2, (volume, slice) => ({ ...together(volume, slice), instanceNumber: slice })), ['1+2: 40']],
  ['three echoes', scan(3, (volume, slice) => ({ ...sliceBySlice(3)(volume, slice), echoTime: volume * 5 })), volumes(3)],
  ['a heart', scan(10, heart), volumes(10)],
  ['a heart whose times overlap', scan(10, (volume, slice) => ({ acquisitionTime: clock(NINE + slice * 0.2 + volume * 0.08) })), volumes(10)],
  ['a film of three slices', scan(30, (volume, slice) => ({ instanceNumber: slice * 30 + volume }), 3), [`${volumes(30).map((name) => name.split(':')[0]).toSorted().join('+')}: 90`]],

  ['contrast without one image', without(scan(3, contrast), [2, 7]), ['1: 20', '2: 19', '3: 20']],
  ['contrast without the first image', without(scan(3, contrast), [1, 1]), ['1: 19', '2: 20', '3: 20']],
  ['contrast without the last image', without(scan(3, contrast), [3, 20]), ['1: 20', '2: 20', '3: 19']],
  ['contrast without several images', without(scan(3, contrast), [1, 3], [2, 3], [2, 4], [3, 20]), ['1: 19', '2: 18', '3: 19']],
  ['four even times without one image', without(scan(4, at(0, 15, 30, 45)), [3, 7]), ['1: 20', '2: 20', '3: 19', '4: 20']],
  ['four times of the liver without one image', without(scan(4, at(0, 30, 70, 180)), [2, 7]), ['1: 20', '2: 19', '3: 20', '4: 20']],
  ['six times of the breast without one image', without(scan(6, at(0, 120, 180, 240, 300, 360)), [3, 7]), ['1: 20', '2: 20', '3: 19', '4: 20', '5: 20', '6: 20']],
  ['b-values without one image', without(scan(2, together), [2, 7]), ['1: 20', '2: 19']],
  ['a heart without one image', without(scan(10, heart), [4, 7]), [...volumes(3), '4: 19', ...volumes(10).slice(4)]],
  ['a heart without one last image', without(scan(10, heart), [10, 3]), [...volumes(9), '10: 19']],
  ['contrast without pauses, without one image', without(scan(6, withoutPause), [3, 8]), ['1: 20', '2: 20', '3: 19', '4: 20', '5: 20', '6: 20']],
  ['a scan that was stopped at once in its last phase', stoppedAfter(scan(6, withoutPause), 103), [...volumes(5), '6: 3']],
  ['a scan that was stopped in the middle', stoppedAfter(scan(6, withoutPause), 110), [...volumes(5), '6: 10']],
  ['a scan that was stopped near its end', stoppedAfter(scan(6, withoutPause), 119), [...volumes(5), '6: 19']],
  ['contrast that was stopped in the middle', stoppedAfter(scan(2, contrast), 31), ['1: 20', '2: 11']],

  ['a plain stack', scan(1, contrast), volumes(1)],
  ['a plain stack with three slices taken again', [...scan(1, contrast), ...repeated([4, 5, 6], late)], ['1+9: 23']],
  ['a plain stack with slices taken again at once', [...scan(1, contrast), ...repeated([4, 9], (_, slice) => contrast(1, slice + 0.5))], ['1+9: 22']],
  ['contrast with a slice taken again at once', [...scan(3, contrast), ...repeated([7], () => contrast(1, 7.5))], ['1+9: 21', '2: 20', '3: 20']],
  ['contrast with slices taken again after it', [...scan(3, contrast), ...repeated([7, 8], late)], [...volumes(3), '9: 2']],
  ['a chest and a belly that overlap', [
    ...scan(1, contrast), ...scan(1, (_, slice) => ({ ...late(1, slice), imagePositionPatient: [0, 0, (slice + 16) * 3] })).map((image) => ({ ...image, volume: 2, instanceNumber: image.slice + 30 })),
  ], ['1+2: 40']],
  ['a localizer of three directions', [0, 1, 2].flatMap((way) => scan(1, () => ({ imageOrientationPatient: ([[1, 0, 0, 0, 1, 0], [0, 1, 0, 0, 0, -1], [1, 0, 0, 0, 0, -1]] as const)[way]! }), 3)
    .map((image) => ({ ...image, volume: way + 1, instanceNumber: way * 3 + image.slice }))), ['1+2+3: 9']],
])('lists %s', (_, images, rows) => {
  const records = images.map(recordOf)
  expect(rowsOf(buildDicomIndex(records))).toEqual(rows)
  expect(rowsOf(buildDicomIndex(records.toReversed()))).toEqual(rows)
})

it('waits for all files before it judges which ones are missing', () => {
  const records = without(scan(3, contrast), [2, 7]).map(recordOf)
  const builder = createIndexBuilder()
  const seen = [12, 33, 41, 59].map((end, at, ends) => rowsOf(builder.apply(records.slice(ends[at - 1] ?? 0, end), true)))
  expect(seen).toEqual([['1: 12'], ['1+2: 33'], ['1+2+3: 41'], ['1+2+3: 59']])
  expect(rowsOf(builder.apply([]))).toEqual(['1: 20', '2: 19', '3: 20'])
})

it('knows which phases differ in time alone', () => {
  const isTime = (images: readonly Image[]) => buildDicomIndex(images.map(recordOf)).patients[0]!.studies[0]!.series[1]!.isPhaseOfTime === true
  const taken = scan(2, (volume, slice) => ({ ...contrast(volume, slice), diffusionBValue: volume * 500 }))
  const waterAndFat = scan(2, (volume, slice) => ({ ...contrast(volume, slice), imageType: ['DERIVED', 'PRIMARY', volume === 1 ? 'WATER' : 'FAT'] }))
  const diffusion = scan(2, (volume, slice) => ({ ...contrast(volume, slice), imageType: ['ORIGINAL', 'PRIMARY', 'DIFFUSION', 'NONE'] }))
  const untyped = scan(2, (volume, slice) => ({ ...contrast(volume, slice), sequenceName: `*ep_b${volume * 400}t` }))
  expect([scan(2, contrast), taken, scan(2, together), waterAndFat, diffusion, untyped].map(isTime)).toEqual([true, false, false, false, false, false])
})
