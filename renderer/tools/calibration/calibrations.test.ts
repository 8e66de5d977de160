import { registerDefaultProviders, utilities } from '@cornerstonejs/metadata'
import { beforeAll, expect, test } from 'vitest'
import { distanceBetween } from '#shared/geometry/vectors.ts'
import { makeDicom, type Attributes } from '../../../tests/dicom/make-dicom.ts'
import { imageIdsOfInstance, seriesOfImage, type Annotation } from '../../imaging/index.ts'
import { finishCalibration, startCalibration, takeCalibrationLine, toMeasureCalibrated } from './calibrations.ts'

const NO_SIZE = { PixelSpacing: undefined }

/** Draws a line of 40 pixels across an image of a series. */
async function lineOn(seriesInstanceUID: string, attributes: Attributes = NO_SIZE, y = 0, patientName?: string): Promise<Annotation> {
  const [referencedImageId] = imageIdsOfInstance({ filePath: `${seriesInstanceUID}${patientName}`, seriesInstanceUID, patientName, hasPixelData: true })
  await utilities.addDicomPart10Instance(referencedImageId!, new Uint8Array(makeDicom(attributes)))
  return { metadata: { toolName: 'Length', referencedImageId }, data: { handles: { points: [[0, y, 0], [40, y, 0]] } } } as unknown as Annotation
}

function textOf({ metadata, data }: Annotation): string {
  const { points: [from, to], unit } = toMeasureCalibrated(metadata!.referencedImageId!, data.handles!.points!)
  return `${distanceBetween(from!, to!)} ${unit}`
}

beforeAll(() => registerDefaultProviders())

test('what the user says of one line holds for its own series alone', async () => {
  const [own, other] = [await lineOn('own'), await lineOn('other')]
  startCalibration('own')
  expect([takeCalibrationLine(other), takeCalibrationLine(own)]).toEqual([false, true])
  finishCalibration(20)
  expect([own, other].map(textOf)).toEqual(['20 mm †', '40 px'])
})

test('it does not hold for another patient whose files have the same UIDs', async () => {
  const [own, other] = [await lineOn('film', NO_SIZE, 0, 'Alpha'), await lineOn('film', NO_SIZE, 0, 'Beta')]
  startCalibration(seriesOfImage(own.metadata!.referencedImageId!)!)
  expect([takeCalibrationLine(other), takeCalibrationLine(own)]).toEqual([false, true])
  finishCalibration(20)
  expect([own, other].map(textOf)).toEqual(['20 mm †', '40 px'])
})

test('of two ultrasound regions that differ in their scale, each keeps its own', async () => {
  const region = (top: number, cmPerPixel: number) => ({
    RegionLocationMinX0: 0, RegionLocationMinY0: top, RegionLocationMaxX1: 99, RegionLocationMaxY1: top + 49, RegionDataType: 1,
    PhysicalUnitsXDirection: 3, PhysicalUnitsYDirection: 3, PhysicalDeltaX: cmPerPixel, PhysicalDeltaY: cmPerPixel,
  })
  const image = { ...NO_SIZE, Modality: 'US', SequenceOfUltrasoundRegions: [region(0, 0.04), region(50, 0.1), region(100, 0.04)] }
  const lines = [await lineOn('us', image, 20), await lineOn('us', image, 70), await lineOn('us', image, 120), await lineOn('us', image, 180)]
  expect(lines.map(textOf)).toEqual(Array(4).fill('40 px'))
  startCalibration('us')
  takeCalibrationLine(lines[0]!)
  finishCalibration(20)
  // The last line lies below all regions of the image.
  expect(lines.map(textOf)).toEqual(['20 mm †', '40 mm', '20 mm †', '20 mm †'])
})
