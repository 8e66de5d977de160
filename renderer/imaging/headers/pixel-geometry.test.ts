import { registerDefaultProviders, utilities } from '@cornerstonejs/metadata'
import { expect, it } from 'vitest'
import { makeDicom, type Attributes } from '../../../tests/dicom/make-dicom.ts'
import { lengthUnitOf } from '../measure/length-unit.ts'
import { isPlacedInPatient, patientToPixel, pixelSpacingOfImage, pixelToPatient, planeOfImage } from './pixel-geometry.ts'
import { registerImagePlane } from './image-plane.ts'
import { registerUltrasoundCalibration, ultrasoundDisplaySpacing } from './ultrasound-calibration.ts'

registerDefaultProviders()
registerImagePlane()
registerUltrasoundCalibration()

let lastImage = 0
async function imageWith(attributes: Attributes): Promise<string> {
  const id = `dicomfile:${++lastImage}`
  await utilities.addDicomPart10Instance(id, new Uint8Array(makeDicom(attributes)))
  return id
}

it('knows rows from columns on pixels that are not square', async () => {
  const id = await imageWith({
    PixelSpacing: [2, 0.5], // 2 mm from row to row, 0.5 mm from column to column
    ImagePositionPatient: [10, 20, 30],
    ImageOrientationPatient: [0, 1, 0, 0, 0, -1], // rows run along y, columns down z
  })
  expect(pixelToPatient(id, [0.5, 0.5])).toEqual([10, 20, 30])
  expect(pixelToPatient(id, [4.5, 3.5])).toEqual([10, 22, 24])
  expect(patientToPixel(id, [99, 22, 24])).toEqual([4.5, 3.5])
})

it('has no millimetres where the file states none', async () => {
  const id = await imageWith({ PixelSpacing: undefined, ImagePositionPatient: undefined, ImageOrientationPatient: undefined })
  expect(pixelSpacingOfImage(id)).toBeUndefined()
  expect(isPlacedInPatient(id)).toBe(false)
  expect(patientToPixel(id, pixelToPatient(id, [3, 5])!)).toEqual([3, 5])
})

it('takes the size of ultrasound pixels from their region', async () => {
  const region = {
    RegionDataType: 1, PhysicalUnitsXDirection: 3, PhysicalUnitsYDirection: 3, PhysicalDeltaX: 0.01, PhysicalDeltaY: 0.02,
  }
  const ultrasound = { Modality: 'US', PixelSpacing: undefined }
  expect(pixelSpacingOfImage(await imageWith({ ...ultrasound, SequenceOfUltrasoundRegions: [region] }))).toEqual([0.2, 0.1])
  expect(pixelSpacingOfImage(await imageWith(ultrasound))).toBeUndefined()
})

it('tells no millimetres where an ultrasound region has a scale of its own', async () => {
  const region = (top: number, RegionDataType: number, cm: number) => ({
    RegionLocationMinX0: 0, RegionLocationMinY0: top, RegionLocationMaxX1: 7, RegionLocationMaxY1: top + 3, RegionDataType,
    PhysicalUnitsXDirection: 3, PhysicalUnitsYDirection: 3, PhysicalDeltaX: cm, PhysicalDeltaY: cm,
  })
  const id = await imageWith({ Modality: 'US', PixelSpacing: undefined, SequenceOfUltrasoundRegions: [region(0, 1, 0.01), region(4, 2, 0.02)] })
  expect(([[2, 2], [2, 6]] as const).map((pixel) => ultrasoundDisplaySpacing(id, pixel).kind)).toEqual(['calibrated', 'uncalibrated'])
})

it.each([
  ['no size', { PixelSpacing: [0, 0] }, [1, 1]],
  ['a negative size', { PixelSpacing: [-2, -2] }, [1, 1]],
  ['half a size', { PixelSpacing: [2] }, [1, 1]],
  ['only a shape', { PixelSpacing: undefined, PixelAspectRatio: [4, 3] }, [4 / 3, 1]],
  ['only a shape, in large numbers', { PixelSpacing: undefined, PixelAspectRatio: [400_000, 300_000] }, [4 / 3, 1]],
])('pixels of %s have no millimetres and are drawn all the same', async (_, attributes, [height, width]) => {
  const id = await imageWith(attributes)
  expect(pixelSpacingOfImage(id)).toBeUndefined()
  expect(planeOfImage(id)).toMatchObject({ rowSpacing: height, columnSpacing: width })
})

it.each([
  ['no direction', { ImageOrientationPatient: [0, 0, 0, 0, 0, 0] }],
  ['one direction twice', { ImageOrientationPatient: [1, 0, 0, 1, 0, 0] }],
  ['half a position', { ImagePositionPatient: [5] }],
])('an image with %s lies in a space of its own', async (_, attributes) => {
  const id = await imageWith({ ImagePositionPatient: [0, 0, 0], ImageOrientationPatient: [1, 0, 0, 0, 1, 0], ...attributes })
  expect(isPlacedInPatient(id)).toBe(false)
  expect(patientToPixel(id, pixelToPatient(id, [3, 5])!)).toEqual([3, 5])
})

const DETECTOR = { SOPClassUID: '1.2.840.10008.5.1.4.1.1.1.1', Modality: 'DX', PixelSpacing: undefined, ImagerPixelSpacing: [0.2, 0.2] }
const [MAGNIFIED, FROM_SOURCE, TO_DETECTOR] = ['00181114:DS', '00181111:DS', '00181110:DS'] as const

it.each<[name: string, attributes: Attributes, mm: number, unit: string]>([
  ['that nobody has calibrated', {}, 0.2, 'mm Proj'],
  ['whose pixels are those of the detector', { PixelSpacing: [0.2, 0.2] }, 0.2, 'mm Proj'],
  ['that says how much it is magnified', { PixelSpacing: [0.2, 0.2], [MAGNIFIED]: 1.25 }, 0.16, 'mm ERMF'],
  ['that says where the patient was', { [FROM_SOURCE]: 800, [TO_DETECTOR]: 1000 }, 0.16, 'mm ERMF'],
  ['with a place for the patient that is none', { [FROM_SOURCE]: 0, [TO_DETECTOR]: 1000 }, 0.2, 'mm Proj'],
  ['that was calibrated', { PixelSpacing: [0.125, 0.125] }, 0.125, 'mm ERMF'],
  ['that was calibrated and says how much it is magnified', { PixelSpacing: [0.125, 0.125], [MAGNIFIED]: 1.05 }, 0.125, 'mm ERMF'],
  ['that was calibrated and says where the patient was', { PixelSpacing: [0.125, 0.125], [FROM_SOURCE]: 950, [TO_DETECTOR]: 1000 }, 0.125, 'mm ERMF'],
  ['that was calibrated with an object beside the patient', { PixelSpacing: [0.2, 0.2], '00280a02:CS': 'FIDUCIAL', [MAGNIFIED]: 1.6 }, 0.2, 'mm'],
])('knows how large the pixels are in a radiograph %s', async (_, attributes, mm, unit) => {
  const id = await imageWith({ ...DETECTOR, ...attributes })
  expect(pixelSpacingOfImage(id)).toEqual([expect.closeTo(mm, 6), expect.closeTo(mm, 6)])
  expect(lengthUnitOf(id)).toBe(unit)
})
