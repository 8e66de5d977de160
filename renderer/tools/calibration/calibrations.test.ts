import { registerDefaultProviders, utilities } from '@cornerstonejs/metadata'
import { expect, test } from 'vitest'
import { makeDicom } from '../../../tests/dicom/make-dicom.ts'
import { imageIdsOfInstance, type Annotation } from '../../imaging/index.ts'
import { calibratedMm, finishCalibration, startCalibration, takeCalibrationLine } from './calibrations.ts'

/** Draws a line of 40 pixels on an image that does not say how large these are. */
async function lineOn(seriesInstanceUID: string): Promise<Annotation> {
  const [referencedImageId] = imageIdsOfInstance({ filePath: seriesInstanceUID, seriesInstanceUID, hasPixelData: true })
  await utilities.addDicomPart10Instance(referencedImageId!, new Uint8Array(makeDicom({ PixelSpacing: undefined })))
  return { metadata: { toolName: 'Length', referencedImageId }, data: { handles: { points: [[0, 0, 0], [40, 0, 0]] } } } as unknown as Annotation
}

test('what the user says of one line holds for its own series alone', async () => {
  registerDefaultProviders()
  const [own, other] = [await lineOn('own'), await lineOn('other')]
  startCalibration('own')
  expect([takeCalibrationLine(other), takeCalibrationLine(own)]).toEqual([false, true])
  finishCalibration(20)
  expect([calibratedMm('own', 10), calibratedMm('other', 10)]).toEqual([5, undefined])
})
