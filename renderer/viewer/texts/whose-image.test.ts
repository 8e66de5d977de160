import { expect, test } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { hasSeveralDates, whoseImage } from './whose-image.ts'

/** What a cell says that shows the last of these images, beside a cell with the first. Each is a series, and a study unless it names one. */
function whoseLast(images: readonly Partial<InstanceRecord>[], showsPatient = false) {
  const records = images.map((image, at) => ({ filePath: `${at}`, sopInstanceUID: `${at}`, studyInstanceUID: `${at}`, seriesInstanceUID: `${at}`, hasPixelData: true, ...image }))
  const index = buildDicomIndex(records as InstanceRecord[])
  const rows = index.patients.flatMap((patient) => patient.studies.flatMap((study) => study.series.map((series) => ({ patient, study, series }))))
  const [active, shown] = [records[0], records.at(-1)].map((record) => rows.find(({ series }) => series.seriesInstanceUID === record!.seriesInstanceUID)!)
  return whoseImage(shown!, active!, hasSeveralDates(index), showsPatient)
}

const ANNA = { patientId: '1', patientName: 'Bürg^Anna', patientBirthDate: '19670402' }
const SPRING = { ...ANNA, studyDate: '20240312', studyTime: '101500' }
const MORNING = { ...ANNA, studyDate: '20260901', studyTime: '0812' }
const NOON = { ...ANNA, studyDate: '20260901', studyTime: '120000.5' }
const ELSEWHERE = { ...ANNA, patientId: 'K-99', patientName: 'BUERG, ANNA', studyDate: '20250505' }

test.each([
  ['another date', [SPRING, MORNING], false, { isOtherPatient: false, date: '01/09/2026' }],
  ['one of two studies of a day', [SPRING, MORNING, NOON], false, { isOtherPatient: false, date: '01/09/2026 12:00' }],
  ['one of two studies that began together', [MORNING, { ...MORNING }], false, { isOtherPatient: false, date: '01/09/2026' }],
  ['a later series of the only study', [SPRING, { ...SPRING, studyInstanceUID: '0', studyTime: '1030' }], true, { isOtherPatient: false, date: '12/03/2024' }],
  ['another day of one study', [SPRING, { ...MORNING, studyInstanceUID: '0' }], false, { isOtherPatient: false, date: '01/09/2026' }],
  ['the same woman in another hospital', [SPRING, ELSEWHERE], false, { isOtherPatient: false, date: '05/05/2025' }],
  ['the same woman since her wedding', [SPRING, { ...MORNING, patientName: 'Cole^Anna' }], false, { isOtherPatient: false, date: '01/09/2026' }],
  ['a tracer the day after', [{ ...SPRING, seriesInstanceUID: 'a' }, { ...SPRING, studyInstanceUID: '0', acquisitionDate: '20240313' }], false, { isOtherPatient: false, date: '13/03/2024' }],
  ['somebody else whose name and birthday were removed', [{ ...SPRING, patientName: 'Anonymized' }, { ...ELSEWHERE, patientName: 'ANONYMIZED' }], false, { isOtherPatient: true, date: '05/05/2025' }],
  ['somebody born the same day of whom only family name and title are known', [{ ...SPRING, patientName: 'Bürg^^^Dr.' }, { ...ELSEWHERE, patientName: 'BUERG^^^PROF.' }], false, { isOtherPatient: true, date: '05/05/2025' }],
  ['a namesake', [SPRING, { ...ELSEWHERE, patientBirthDate: '19881201' }], false, { isOtherPatient: true, date: '05/05/2025' }],
  ['somebody else, with the name on the image', [SPRING, { ...ELSEWHERE, patientName: 'Bürg^Anne' }], true, { isOtherPatient: true, date: '05/05/2025' }],
  ['a report, which has no image to bear the name', [SPRING, { ...MORNING, kind: 'report' as const }], true, { isOtherPatient: false, date: '01/09/2026', name: 'Bürg Anna' }],
  ['an ultrasound, on which the machine has written', [{ ...SPRING, modality: 'US' }], true, { isOtherPatient: false, date: '12/03/2024', name: 'Bürg Anna' }],
  ['the only study', [SPRING], false, { isOtherPatient: false }],
])('a cell tells that it shows %s', (_, images, showsPatient, expected) => {
  expect(whoseLast(images, showsPatient)).toEqual(expected)
})
