import { registerDefaultProviders, utilities } from '@cornerstonejs/metadata'
import { expect, it } from 'vitest'
import { makeDicom, type Attributes } from '../../../tests/dicom/make-dicom.ts'
import { frameAttributes } from '../../../tests/dicom/make-enhanced.ts'
import { registerFrameHeaders } from './frame-header.ts'
import { numbersOf } from './header-values.ts'
import { headerOfImage } from './image-header.ts'

registerDefaultProviders()
registerFrameHeaders()

const ALL = { PixelSpacing: [0.5, 0.25], RescaleIntercept: -1024, RescaleSlope: 2, WindowCenter: 40, WindowWidth: 400 }
const places = (frames: number) => Array.from({ length: frames }, (_, frame): Attributes => ({ ImagePositionPatient: [0, 0, frame * 3] }))
/** What the image said from which a frame was made. */
const FORMER = [{ SOPInstanceUID: '1.2', ImagePositionPatient: [1, 1, 1], Rows: 7, PixelSpacing: [9, 9], WindowCenter: 9, WindowWidth: 9, RescaleIntercept: 9 }]

it.each<[name: string, frames: number, attributes: Attributes, place: readonly number[]]>([
  ['a single frame', 1, frameAttributes(ALL, places(1)), [0, 0, 0]],
  ['several frames', 3, frameAttributes(ALL, places(3)), [0, 0, 6]],
  ['a single frame that says nothing of its own', 1, frameAttributes({ ...ALL, ImagePositionPatient: [1, 2, 3] }), [1, 2, 3]],
  ['several frames that say nothing of their own', 3, frameAttributes({ ...ALL, ImagePositionPatient: [1, 2, 3] }), [1, 2, 3]],
  ['several frames that have nothing in common', 3, frameAttributes(undefined, places(3).map((place) => ({ ...ALL, ...place }))), [0, 0, 6]],
  ['several frames to which their maker has added something', 3, frameAttributes(ALL, places(3).map((place) => ({ ...place, '2005140F:SQ': FORMER }))), [0, 0, 6]],
  ['several frames that were converted', 3, frameAttributes(ALL, places(3).map((place) => ({ ...place, '00209171:SQ': FORMER }))), [0, 0, 6]],
  ['several frames that lie nowhere', 3, frameAttributes(ALL, [{}, {}, {}]), []],
])('reads what an enhanced file says of %s', async (name, frames, attributes, place) => {
  const file = `dicomfile:${name}`
  await utilities.addDicomPart10Instance(file, new Uint8Array(makeDicom({ NumberOfFrames: frames, ...attributes })))
  const last = headerOfImage(frames === 1 ? file : `${file}&frame=${frames}`)!
  for (const [keyword, value] of Object.entries({ ...ALL, ImagePositionPatient: place })) expect(numbersOf(last[keyword]), keyword).toEqual([value].flat())
  expect(last.Rows).toBe(8)
  expect(last.SOPInstanceUID).not.toBe('1.2')
})

it.each<[name: string, kind: string, detectorOfEach: readonly number[], rows: readonly (readonly number[])[]]>([
  ['from the front and from behind', 'WHOLE BODY', [1, 2], [[1, 0, 0], [-1, 0, 0]]],
  ['from behind alone', 'STATIC', [2], [[-1, 0, 0]]],
  ['from all around', 'TOMO', [1, 1], [[], []]],
  ['on slices that were computed from them', 'RECON TOMO', [], [[1, 0, 0], [1, 0, 0]]],
])('reads how the views of a gamma camera lie: %s', async (name, kind, detectorOfEach, rows) => {
  const file = `dicomfile:${name}`
  const detectors = [1, -1].map((side) => ({ ImageOrientationPatient: [side, 0, 0, 0, 0, -1], ImagePositionPatient: [0, 0, 0] }))
  const attributes = { ImageType: ['ORIGINAL', 'PRIMARY', kind, 'EMISSION'], NumberOfFrames: rows.length, '00540020:US': detectorOfEach, '00540022:SQ': detectors }
  await utilities.addDicomPart10Instance(file, new Uint8Array(makeDicom(attributes)))
  const seen = rows.map((_, frame) => numbersOf(headerOfImage(`${file}&frame=${frame + 1}`)!.ImageOrientationPatient).slice(0, 3))
  expect(seen).toEqual(rows)
})
