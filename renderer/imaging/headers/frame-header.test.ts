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

const FRONT = { ImageOrientationPatient: [1, 0, 0, 0, 0, -1], ImagePositionPatient: [0, 0, 0] }
const BACK = { ...FRONT, ImageOrientationPatient: [-1, 0, 0, 0, 0, -1] }
const AXIAL = { ImageOrientationPatient: [1, 0, 0, 0, 1, 0], ImagePositionPatient: [0, 0, 5] }

it.each<[name: string, kind: string, detectors: readonly Attributes[], more: Attributes, rows: readonly (number | undefined)[]]>([
  ['from the front and from behind', 'WHOLE BODY', [FRONT, BACK], { '00540020:US': [1, 2] }, [1, -1]],
  ['from behind alone', 'STATIC', [BACK], {}, [-1]],
  ['of which nobody says who saw them', 'WHOLE BODY', [FRONT, BACK], {}, [undefined, undefined]],
  ['with sides that can hold only for one of them', 'WHOLE BODY', [{}, {}], { '00540020:US': [1, 2], ...FRONT }, [undefined, undefined]],
  ['from all around', 'TOMO', [FRONT], { '00540020:US': [1, 1] }, [undefined, undefined]],
])('reads which way the views of a gamma camera lie: %s', async (name, kind, detectors, more, rows) => {
  const file = `dicomfile:${name}`
  const attributes = { ImageType: ['ORIGINAL', 'PRIMARY', kind, 'EMISSION'], NumberOfFrames: rows.length, '00540022:SQ': detectors, '00200020:CS': detectors.length > 1 ? ['L', 'F'] : undefined, ...more }
  await utilities.addDicomPart10Instance(file, new Uint8Array(makeDicom(attributes)))
  const headers = rows.map((_, frame) => headerOfImage(`${file}&frame=${frame + 1}`)!)
  expect(headers.map(({ ImageOrientationPatient }) => numbersOf(ImageOrientationPatient)[0])).toEqual(rows)
  expect(headers.map(({ PatientOrientation }) => PatientOrientation)).toEqual(rows.map(() => undefined))
})

it('places the slices that were computed from such views, in each part of the heartbeat anew', async () => {
  const attributes = { ImageType: ['ORIGINAL', 'PRIMARY', 'RECON GATED TOMO', 'EMISSION'], NumberOfFrames: 4, SpacingBetweenSlices: 4, '00540022:SQ': [AXIAL], '00540080:US': [1, 2, 1, 2] }
  await utilities.addDicomPart10Instance('dicomfile:slices', new Uint8Array(makeDicom(attributes)))
  const headers = [1, 2, 3, 4].map((frame) => headerOfImage(`dicomfile:slices&frame=${frame}`)!)
  expect(headers.map(({ ImagePositionPatient }) => numbersOf(ImagePositionPatient)[2])).toEqual([5, 9, 5, 9])
  expect(headers.map(({ ImageOrientationPatient }) => numbersOf(ImageOrientationPatient)[0])).toEqual([1, 1, 1, 1])
})
