import { expect, test } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { whoseImage } from './whose-image.ts'

/** One series for each study, in this order. */
function listed(...studies: readonly Partial<InstanceRecord>[]) {
  const records = studies.map((study, at) => ({ filePath: `${at}`, sopInstanceUID: `${at}`, studyInstanceUID: `${at}`, seriesInstanceUID: `${at}`, hasPixelData: true, ...study }))
  const rows = buildDicomIndex(records as InstanceRecord[]).patients.flatMap((patient) => patient.studies.flatMap((study) => study.series.map((series) => ({ patient, study, series }))))
  return records.map(({ seriesInstanceUID }) => rows.find(({ series }) => series.seriesInstanceUID === seriesInstanceUID)!)
}

const ANNA = { patientId: '1', patientName: 'Berg^Anna' }
const [spring, morning, noon, other, report] = listed(
  { ...ANNA, studyDate: '20240312', studyTime: '101500' },
  { ...ANNA, studyDate: '20260901', studyTime: '0812' },
  { ...ANNA, studyDate: '20260901', studyTime: '120000.5' },
  { patientId: '2', patientName: 'Cole^Ben', studyDate: '20250505' },
  { ...ANNA, studyDate: '20250101', kind: 'report' },
) as [Listed, Listed, Listed, Listed, Listed]
type Listed = ReturnType<typeof listed>[number]

test.each([
  ['one of several dates', spring, false, { isOtherPatient: false, date: '12/03/2024' }],
  ['one of two studies of a day', morning, false, { isOtherPatient: false, date: '01/09/2026 08:12' }],
  ['the other one', noon, false, { isOtherPatient: false, date: '01/09/2026 12:00' }],
  ['another patient, whose name nobody asked for', other, false, { isOtherPatient: true }],
  ['another patient, with the name on the image', other, true, { isOtherPatient: false, date: '05/05/2025' }],
  ['a report, which has no image to bear the name', report, true, { isOtherPatient: false, date: '01/01/2025', name: 'Berg Anna' }],
])('beside an image of the spring, a cell tells that it shows %s', (_, shown, showsPatient, expected) => {
  expect(whoseImage(shown, spring, showsPatient)).toEqual(expected)
})

test('the only study of the only patient says nothing', () => {
  const [alone] = listed({ ...ANNA, studyDate: '20240312' })
  expect(whoseImage(alone!, alone!, false)).toEqual({ isOtherPatient: false })
})
