/*
 * Builds small DICOM files in memory, parses them and checks when the instance record carries an
 * acquisition date.
 */
import { expect, test } from 'vitest'
import { makeDicom } from '../../tests/dicom/make-dicom.ts'
import { parseDicomFile } from './dicom-data-set.ts'
import { buildInstanceFromDataSet } from './dicom-header.ts'

test.each([
  ['a tracer on the day after', { Modality: 'NM', AcquisitionDate: '20240106' }, '20240106'],
  ['a tracer on the first day', { Modality: 'NM', AcquisitionDate: '20240105' }, undefined],
  ['an old film that was scanned today', { Modality: 'CR', AcquisitionDate: '20260901' }, undefined],
])('an image tells another day than the study began only for tracers: %s', (_, attributes, expected) => {
  // The study date stays 20240105, so the CR row differs from it too and loses its date only
  // through its modality.
  const header = parseDicomFile(makeDicom({ StudyDate: '20240105', ...attributes }))!
  expect(buildInstanceFromDataSet('/IM1', header)?.acquisitionDate).toBe(expected)
})
