import { registerDefaultProviders, utilities } from '@cornerstonejs/metadata'
import { beforeAll, expect, test } from 'vitest'
import { distanceBetween } from '#shared/geometry/vectors.ts'
import { makeDicom, type Attributes } from '../../../tests/dicom/make-dicom.ts'
import { imageIdsOfInstance, type Annotation } from '../../imaging/index.ts'
import {
  calibrationFactor, calibrations, finishCalibration, resetCalibration, startCalibration, takeCalibrationLine, toMeasureCalibrated, type CalibratedSeries,
} from './calibrations.ts'

const NO_SIZE = { PixelSpacing: undefined }

/** Draws a line of 40 pixels across an image of a series. */
async function lineOn(filePath: string, attributes: Attributes = NO_SIZE, y = 0): Promise<Annotation> {
  const [referencedImageId] = imageIdsOfInstance({ filePath, hasPixelData: true })
  await utilities.addDicomPart10Instance(referencedImageId!, new Uint8Array(makeDicom(attributes)))
  return { metadata: { toolName: 'Length', referencedImageId }, data: { handles: { points: [[0, y, 0], [40, y, 0]] } } } as unknown as Annotation
}

const seriesOf = (seriesUID: string, lines: readonly Annotation[]): CalibratedSeries => {
  const images = lines.map(({ metadata }) => metadata!.referencedImageId)
  return { seriesUID, holds: (imageId) => images.includes(imageId) }
}

function textOf({ metadata, data }: Annotation): string {
  const { points: [from, to], unit } = toMeasureCalibrated(metadata!.referencedImageId!, data.handles!.points!)
  return `${distanceBetween(from!, to!)} ${unit}`
}

beforeAll(() => registerDefaultProviders())

test('what the user says of one line holds for its own series alone, and not for another phase of it', async () => {
  const [own, other] = [await lineOn('phase 1'), await lineOn('phase 2')]
  startCalibration(seriesOf('series:phase:1', [own]))
  expect([takeCalibrationLine(other), takeCalibrationLine(own)]).toEqual([false, true])
  finishCalibration(20)
  expect([own, other].map(textOf)).toEqual(['20 mm †', '40 px'])
})

test('a radiograph can be calibrated unless it states the size of the pixels in the patient', async () => {
  const radiograph = { Modality: 'DX', SOPClassUID: '1.2.840.10008.5.1.4.1.1.1.1', ImagerPixelSpacing: [1, 1] }
  const lines = [
    await lineOn('detector', { ...radiograph, ...NO_SIZE }), await lineOn('detector twice', { ...radiograph, PixelSpacing: [1, 1] }),
    await lineOn('patient', { ...radiograph, PixelSpacing: [0.8, 0.8] }),
  ]
  expect(lines.map(textOf)).toEqual(['40 mm Proj', '40 mm Proj', '40 mm ERMF'])
  const series = seriesOf('radiographs', lines)
  startCalibration(series)
  expect(lines.toReversed().map(takeCalibrationLine)).toEqual([false, true, false])
  expect(calibrations.getState().line).toMatchObject({ length: 40, unit: 'mm Proj' })
  finishCalibration(20)
  // The next film was taken from elsewhere, so it has a calibration of its own.
  expect(lines.map(textOf)).toEqual(['40 mm Proj', '20 mm †', '40 mm ERMF'])
  startCalibration(series)
  takeCalibrationLine(lines[0]!)
  finishCalibration(30)
  expect(lines.map(textOf)).toEqual(['30 mm †', '20 mm †', '40 mm ERMF'])
  const images = lines.map(({ metadata }) => metadata!.referencedImageId!)
  expect(images.map(calibrationFactor)).toEqual([0.75, 0.5, undefined])
  resetCalibration(images[0]!)
  expect(lines.map(textOf)).toEqual(['40 mm Proj', '20 mm †', '40 mm ERMF'])
})

test('slices of one size share a calibration; each ultrasound image was taken at its own depth', async () => {
  const still = { ...NO_SIZE, Modality: 'US' }
  const lines = [
    await lineOn('slice'), await lineOn('next slice'), await lineOn('smaller copy', { ...NO_SIZE, Rows: 4, Columns: 4 }),
    await lineOn('still', still), await lineOn('next still', still),
  ]
  for (const index of [0, 3]) {
    startCalibration(seriesOf('series', lines))
    takeCalibrationLine(lines[index]!)
    finishCalibration(20)
  }
  expect(lines.map(textOf)).toEqual(['20 mm †', '20 mm †', '40 px', '20 mm †', '40 px'])
})

test('of two ultrasound regions that differ in their scale, each keeps its own', async () => {
  const region = (top: number, cmPerPixel: number) => ({
    RegionLocationMinX0: 0, RegionLocationMinY0: top, RegionLocationMaxX1: 99, RegionLocationMaxY1: top + 49, RegionDataType: 1,
    PhysicalUnitsXDirection: 3, PhysicalUnitsYDirection: 3, PhysicalDeltaX: cmPerPixel, PhysicalDeltaY: cmPerPixel,
  })
  const image = { ...NO_SIZE, Modality: 'US', SequenceOfUltrasoundRegions: [region(0, 0.04), region(50, 0.1), region(100, 0.04)] }
  const lines = [await lineOn('us', image, 20), await lineOn('us', image, 70), await lineOn('us', image, 120), await lineOn('us', image, 180)]
  expect(lines.map(textOf)).toEqual(Array(4).fill('40 px'))
  startCalibration(seriesOf('us', lines))
  takeCalibrationLine(lines[0]!)
  finishCalibration(20)
  // The last line lies below all regions of the image.
  expect(lines.map(textOf)).toEqual(['20 mm †', '40 mm', '20 mm †', '20 mm †'])
  expect(calibrationFactor(lines[0]!.metadata!.referencedImageId!)).toBeUndefined()
})
