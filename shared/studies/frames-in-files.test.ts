/** Series whose files hold many frames, as enhanced CT and MR, doses and uptakes do. */
import { expect, it } from 'vitest'
import { makeDicom, type Attributes } from '../../tests/dicom/make-dicom.ts'
import { frameAttributes } from '../../tests/dicom/make-enhanced.ts'
import { parseDicomFile } from '../dicom/dicom-data-set.ts'
import { buildInstanceFromDataSet } from '../dicom/dicom-header.ts'
import { detectGantryTilt } from '../geometry/slices/gantry-tilt.ts'
import { singleFrames } from '../images/single-frames.ts'
import { buildDicomIndex } from './study-index.ts'
import { checkSeriesEligibility } from './volume-eligibility.ts'

type Frame = { readonly z: number; readonly y?: number; readonly time?: number; readonly trigger?: number }

const AXIAL = { ImageOrientationPatient: [1, 0, 0, 0, 1, 0] }
const double = (value: number) => new Uint8Array(Float64Array.of(value).buffer)

const frameOf = ({ z, y = 0, time, trigger }: Frame): Attributes => ({
  ImagePositionPatient: [0, y, z],
  ...(time && { '00209111:SQ': [{ '00209128:UL': time }] }),
  ...(trigger !== undefined && { '00189118:SQ': [{ '00209153:FD': double(trigger) }] }),
})
const enhanced = (frames: readonly Frame[], more: Attributes = {}): Attributes => ({
  NumberOfFrames: frames.length, ...frameAttributes({ PixelSpacing: [1, 1], ...AXIAL }, frames.map(frameOf)), ...more,
})
const heights = (...all: readonly number[]): Frame[] => all.map((z) => ({ z }))
const slices = (count: number, frame: (slice: number) => Partial<Frame> = () => ({})) =>
  Array.from({ length: count }, (_, slice): Frame => ({ z: slice * 2, ...frame(slice) }))

function seriesOf(files: readonly Attributes[]) {
  const records = files.map((attributes, index) =>
    buildInstanceFromDataSet(`/${index}`, parseDicomFile(makeDicom({ PixelData: new Uint8Array(2), SOPInstanceUID: `1.${index}`, ...attributes }))!)!)
  return buildDicomIndex(records).patients[0]!.studies[0]!.series
}
/** Each frame as the number of its file and its own, both from 0. */
const rowsOf = (files: readonly Attributes[]) =>
  seriesOf(files).map(({ instances }) => singleFrames(instances).map(({ filePath, frames }) => `${filePath.slice(1)}.${frames?.[0]?.frame ?? ''}`).join(' '))

it.each<[name: string, files: readonly Attributes[], rows: readonly string[]]>([
  ['every second slice first', [enhanced(heights(0, 4, 8, 2, 6))], ['0.0 0.3 0.1 0.4 0.2']],
  ['every second slice first, from the head down', [enhanced(heights(8, 4, 0, 6, 2))], ['0.0 0.3 0.1 0.4 0.2']],
  ['two volumes that nothing else tells apart', [enhanced(heights(0, 4, 2, 0, 4, 2))], ['0.0 0.2 0.1', '0.3 0.5 0.4']],
  ['two volumes slice after slice, which nothing else tells apart', [enhanced(heights(0, 0, 4, 4, 2, 2))], ['0.0 0.4 0.2', '0.1 0.5 0.3']],
  ['a film of two slices', [enhanced(heights(0, 0, 0, 4, 4, 4))], ['0.0 0.1 0.2 0.3 0.4 0.5']],
  ['two volumes of which one is not whole', [enhanced(heights(0, 4, 2, 0, 4))], ['0.0 0.1 0.2 0.3 0.4']],
  ['two times, volume after volume', [enhanced([1, 2].flatMap((time) => slices(3, () => ({ time }))))], ['0.0 0.1 0.2', '0.3 0.4 0.5']],
  ['two heartbeats, slice after slice', [enhanced([0, 2].flatMap((z) => [{ z, trigger: 10 }, { z, trigger: 50 }]))], ['0.0 0.2', '0.1 0.3']],
  ['a film of one slice', [enhanced(heights(4, 4, 4))], ['0.0 0.1 0.2']],
  ['one image cut into three files that are found in another order', [3, 1, 2].map((part) =>
    enhanced(heights(part * 4, part * 4 + 2), { '00209162:US': part })), ['1.0 1.1 2.0 2.1 0.0 0.1']],
  ['parts of which each has every second slice', [0, 2].map((z, part) => enhanced(heights(z, z + 4), { '00209162:US': part + 1 })), ['0.0 1.0 0.1 1.1']],
  ['a film cut into two files', [2, 1].map((part) => ({ Modality: 'XA', NumberOfFrames: 2, '00209162:US': part })), ['1. 0.']],
])('lists %s', (_, files, rows) => {
  expect(rowsOf(files)).toEqual(rows)
})

it('judges the frames of one file as it judges files of one frame', () => {
  const lean = (slice: number) => ({ y: slice * 2 * Math.tan(Math.PI / 12) })
  const judge = (frames: readonly Frame[]) => {
    const [series] = seriesOf([enhanced(frames)])
    const eligibility = checkSeriesEligibility(series!)
    return [Math.round(detectGantryTilt(series!.instances).angleDeg), eligibility.ok || eligibility.code]
  }
  expect(judge(slices(40))).toEqual([0, true])
  expect(judge(slices(40, lean))).toEqual([15, true])
  expect(judge([...slices(40), ...slices(20)])).toEqual([0, 'duplicate_positions'])
  expect(judge(slices(40).toSpliced(20, 1))).toEqual([0, 'irregular_spacing'])
})

it.each<[name: string, attributes: Attributes, heights: readonly (number | undefined)[]]>([
  ['a dose by their distances', { Modality: 'RTDOSE', ImagePositionPatient: [0, 0, 5], ...AXIAL, '3004000C:DS': [0, 3, 6] }, [5, 8, 11]],
  ['a dose by their heights', { Modality: 'RTDOSE', ImagePositionPatient: [0, 0, 5], ...AXIAL, '3004000C:DS': [5, 8, 11] }, [5, 8, 11]],
  ['an uptake by the distance between slices', {
    Modality: 'NM', ImageType: 'ORIGINAL\\PRIMARY\\RECON TOMO', SpacingBetweenSlices: 4, '00540022:SQ': [{ ImagePositionPatient: [0, 0, 5], ...AXIAL }],
  }, [5, 9, 13]],
  ['an uptake by the numbers of its slices', {
    Modality: 'NM', ImageType: 'ORIGINAL\\PRIMARY\\RECON TOMO', SpacingBetweenSlices: 4, '00540022:SQ': [{ ImagePositionPatient: [0, 0, 5], ...AXIAL }],
    '00540080:US': [3, 2, 1],
  }, [13, 9, 5]],
  ['views of a camera nowhere', { Modality: 'NM', ImageType: 'ORIGINAL\\PRIMARY\\STATIC', '00540022:SQ': [{ ImagePositionPatient: [0, 0, 5], ...AXIAL }] }, [undefined]],
])('places the frames of %s', (_, attributes, heights) => {
  const [series] = seriesOf([{ NumberOfFrames: 3, ...attributes }])
  expect(singleFrames(series!.instances).map(({ imagePositionPatient }) => imagePositionPatient?.[2])).toEqual(heights)
})
