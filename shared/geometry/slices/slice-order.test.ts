/** Series as scanners write them, each with the rows that the study list shows for it. */
import { expect, test } from 'vitest'
import { makeDicom, type Attributes } from '../../../tests/dicom/make-dicom.ts'
import { parseDicomFile } from '../../dicom/dicom-data-set.ts'
import { buildInstanceFromDataSet } from '../../dicom/dicom-header.ts'
import { buildDicomIndex } from '../../studies/study-index.ts'

/**
 * The outer list holds the rows and each inner one the images of a row, and both orders count. Two
 * echoes of four slices make [[1, 2, 3, 4], [5, 6, 7, 8]], while a single list of eight would mean
 * that they share one row.
 */
type Rows = readonly (readonly number[])[]

/**
 * The images of each row in display order. Each is named by the last part of its UID, which is its instance number
 * where it has one.
 */
function rowsOf(files: readonly Attributes[]): Rows {
  // Paths follow the order of the list, /IM1, /IM2 and so on, so files with equal attributes still
  // differ in their path. The assertions make a file that cannot be read fail the test at once.
  const records = files.map((attributes, index) => buildInstanceFromDataSet(`/IM${index + 1}`, parseDicomFile(makeDicom(attributes))!)!)
  // The records go in back to front, so that an index which merely kept the order of its input
  // would not pass.
  const studies = buildDicomIndex(records.toReversed()).patients.flatMap((patient) => patient.studies)
  // The series of all patients and studies end up in one flat list, so a series that was split
  // shows as an extra row. An image without a UID becomes NaN, which no expected row contains.
  return studies.flatMap((study) => study.series).map(({ instances }) => instances.map(({ sopInstanceUID }) => Number(sopInstanceUID?.split('.').at(-1))))
}

/**
 * Row direction × column direction is [0, 0, 1] here, so the position along the normal is simply
 * the third coordinate.
 */
const AXIAL = [1, 0, 0, 0, 1, 0]
/**
 * One slice step is 5 mm, and fractions and negative numbers are allowed: 0.002 of a step is 0.01
 * mm, below SAME_POSITION_MM, while 0.004 is 0.02 mm, just above it. `more` is spread last and may
 * replace the position or the orientation.
 */
const at = (slice: number, more: Attributes = {}): Attributes => ({
  ImagePositionPatient: [-120, -110, slice * 5], ImageOrientationPatient: AXIAL, ...more,
})
/** Files that were written volume after volume, each from the first slice to the last. */
const volumes = (slices: number, count: number, make: (slice: number, volume: number) => Attributes): Attributes[] =>
  Array.from({ length: slices * count }, (_, index) => ({ InstanceNumber: index + 1, ...make(index % slices, Math.floor(index / slices)) }))
/** Files that were written slice after slice, each with all its times. */
const sliceBySlice = (slices: number, count: number, make: (slice: number, time: number) => Attributes): Attributes[] =>
  Array.from({ length: slices * count }, (_, index) => ({ InstanceNumber: index + 1, ...make(Math.floor(index / count), index % count) }))
/**
 * Gives a time of day as HHMMSS.FF: 2.5 becomes "02.50" and thus 101502.50. The seconds must stay
 * below 60, as nothing carries over into the minutes; the contrast series gets as far as 37.
 */
const clock = (seconds: number): string => `1015${seconds.toFixed(2).padStart(5, '0')}`

/**
 * The expected row is the same whether positions rise or fall along the normal, since the image
 * numbers decide which end comes first.
 */
const ONE_TO_FOUR = [[1, 2, 3, 4]]
/**
 * Four slices numbered 1 to 4, the first at [80, 80, 80] and each one `step` further. What counts
 * is the step along the normal: for the oblique slices that normal is [-0.6, 0.8, 0] and the step
 * [2.4, -3.2, 0] measures -4 mm, so the numbers run against the positions.
 */
const stack = (orientation: readonly number[], step: readonly number[], more: Attributes = {}): Attributes[] =>
  [0, 1, 2, 3].map((slice) => ({
    InstanceNumber: slice + 1, ImageOrientationPatient: orientation, ImagePositionPatient: step.map((part) => 80 + part * slice), ...more,
  }))

test.each<[string, readonly Attributes[], Rows]>([
  ['two echoes', volumes(4, 2, (slice, echo) => at(slice, { EchoTime: echo })), [[1, 2, 3, 4], [5, 6, 7, 8]]],
  ['two echoes from the head down', volumes(4, 2, (slice) => at(-slice)), [[1, 2, 3, 4], [5, 6, 7, 8]]],
  ['two echoes, one slice lost', volumes(4, 2, (slice) => at(slice)).toSpliced(1, 1), [[1, 3, 4], [5, 6, 7, 8]]],
  ['three b-values, slice by slice from the head down', sliceBySlice(3, 3, (slice) => at(-slice)), [[1, 2, 3, 4, 5, 6, 7, 8, 9]]],
  ['positions 0.01 mm apart', volumes(3, 2, (slice, echo) => at(slice + echo * 0.002)), [[1, 2, 3], [4, 5, 6]]],
  ['slices of 0.02 mm', volumes(3, 2, (slice, half) => at((slice * 2 + half) * 0.004)), [[1, 4, 2, 5, 3, 6]]],
  ['positions that the writer rounded', volumes(3, 2, (slice, echo) => at(slice + (echo ? -0.001 : 0.001))), [[1, 2, 3], [4, 5, 6]]],
  [
    'contrast medium at five times, the slices of each a little apart',
    volumes(3, 5, (slice, time) => at(slice, { AcquisitionTime: clock(time * 8 + slice * 2.5) })),
    [[1, 2, 3], [4, 5, 6], [7, 8, 9], [10, 11, 12], [13, 14, 15]],
  ],
  [
    'a table that moves to and fro',
    [0, 1, 2, 2, 1, 0].map((slice, index) => at(slice, { InstanceNumber: index + 1, AcquisitionTime: clock(index) })),
    [[1, 2, 3], [6, 5, 4]],
  ],
  [
    'a beating heart whose trigger times jitter',
    sliceBySlice(3, 4, (slice, time) => at(slice, { TriggerTime: time * 40 + ((slice * 5 + time * 3) % 7) })),
    [[1, 5, 9], [2, 6, 10], [3, 7, 11], [4, 8, 12]],
  ],
  [
    'a heart that beats faster from slice to slice',
    sliceBySlice(3, 20, (slice, time) => at(slice, { TriggerTime: (time * (1000 - slice * 120)) / 20 })),
    Array.from({ length: 20 }, (_, time) => [time + 1, time + 21, time + 41]),
  ],
  ['slices each filmed after the other', sliceBySlice(2, 2, (slice, time) => at(slice, { TriggerTime: slice * 900 + time * 40 })), [[1, 2, 3, 4]]],
  ['a tilted gantry', stack([1, 0, 0, 0, 0.956, -0.292], [0, 0, 5]), ONE_TO_FOUR],
  ['sagittal slices from left to right', stack([0, 1, 0, 0, 0, -1], [-4, 0, 0]), ONE_TO_FOUR],
  ['sagittal slices from right to left', stack([0, 1, 0, 0, 0, -1], [4, 0, 0]), ONE_TO_FOUR],
  ['coronal slices', stack([1, 0, 0, 0, 0, -1], [0, 4, 0]), ONE_TO_FOUR],
  ['oblique slices', stack([0.8, 0.6, 0, 0, 0, -1], [2.4, -3.2, 0]), ONE_TO_FOUR],
  ['a patient who lies on the side', stack([0, -1, 0, 1, 0, 0], [0, 0, -5], { PatientPosition: 'HFDR' }), ONE_TO_FOUR],
  [
    'planes that waver a little, far from the origin',
    [0, 1, 2, 3].map((slice) => ({
      InstanceNumber: slice + 1,
      ImagePositionPatient: [-100, 300, slice],
      ImageOrientationPatient: [1, 0, 0, 0, Math.cos((slice % 2) / 60), Math.sin((slice % 2) / 60)],
    })),
    ONE_TO_FOUR,
  ],
  ['slices without numbers', [3, 1, 2].map((slice) => at(slice, { InstanceNumber: undefined, SOPInstanceUID: `1.${slice}` })), [[1, 2, 3]]],
  [
    'slices from the head down, of which the first has no number',
    [1, 2, 3].map((slice) => at(-slice, { InstanceNumber: slice === 1 ? undefined : slice, SOPInstanceUID: `1.${slice}` })),
    [[1, 2, 3]],
  ],
  ['files of many frames', [3, 1, 2].map((InstanceNumber) => ({ InstanceNumber, NumberOfFrames: 2 })), [[1, 2, 3]]],
  ['every file twice', [...stack(AXIAL, [0, 0, 5]), ...stack(AXIAL, [0, 0, 5])], ONE_TO_FOUR],
])('%s', (_, files, expected) => {
  // The nested lists are compared whole, so a row that is split, merged or out of place fails as
  // surely as a wrong image order. For the files given twice, eight records must come down to four
  // images.
  expect(rowsOf(files)).toEqual(expected)
})
