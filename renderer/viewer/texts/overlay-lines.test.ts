import { createInstance, type TFunction } from 'i18next'
import { expect, test } from 'vitest'
import { localeResources } from '#resources/locales/index.ts'
import { buildViewportOverlayLines, type OverlayContext } from './overlay-lines.ts'

const i18n = createInstance()
await i18n.init({ lng: 'en', resources: localeResources, interpolation: { escapeValue: false } })
const t: TFunction<'viewer'> = i18n.getFixedT('en', 'viewer')

const context: OverlayContext = {
  patientName: 'DOE^JOHN^^', patientId: '42', patientBirthDate: '19700131', patientSex: 'M',
  studyDate: '20240305', studyTime: '091502.123', seriesNumber: 7, seriesDescription: 'Ax T2 FSE', modality: 'MR',
  sliceIndex: 12, sliceTotal: 40, sliceThickness: 5, rows: 256, columns: 512, pixelSpacing: [0.9, 0.4883], wl: 40,
}
const lines = (options: Partial<{ anonymize: boolean; includePatientOnImage: boolean }>, changes: Partial<OverlayContext> = {}) =>
  buildViewportOverlayLines({ ...context, ...changes }, { anonymize: false, includePatientOnImage: false, ...options }, t)

test('the usual corners tell the series, the slice and the picture', () => {
  expect(lines({})).toEqual({
    banner: [],
    numbers: [],
    patient: [],
    series: ['MR · T2'],
    slice: ['Slice 12 / 40 · 5.0 mm'],
    phase: [],
    window: ['WL: 40 · WW: —'],
    technical: ['512 × 256', '0.5 × 0.9 mm/px'],
  })
})

test('on request they name the patient', () => {
  expect(lines({ includePatientOnImage: true })).toMatchObject({
    banner: ['DOE JOHN - 05/03/2024 09:15:02 - T2'],
    numbers: ['Im: 12/40', 'Se: 7'],
    patient: ['DOE JOHN', '42', '31/01/1970 M', 'T2'],
    series: [],
    slice: [],
  })
  expect(lines({ includePatientOnImage: true }, { patientName: 'Yamada^Tarou=山田^太郎=' }).patient[0]).toBe('Yamada Tarou · 山田 太郎')
  expect(lines({ includePatientOnImage: true }, { studyTime: '0915' }).banner).toEqual(['DOE JOHN - 05/03/2024 - T2'])
})

test('an anonymous picture names nobody, whatever was asked', () => {
  const anonymous = lines({ anonymize: true, includePatientOnImage: true })
  expect(anonymous).toMatchObject({ banner: [], numbers: [], patient: [], series: ['MR'], slice: ['Slice 12 / 40'] })
  expect(JSON.stringify(anonymous)).not.toMatch(/DOE|42|1970|2024|T2/)
})

test('each phase of a series says which it is, in anonymous pictures too', () => {
  const phase = { phaseIndex: 2, phaseCount: 3, availableCount: 3 }
  expect(lines({ includePatientOnImage: true }, { phase }).numbers).toEqual(['Im: 12/40', 'Se: 7', 'Phase 2 / 3'])
  expect(lines({ anonymize: true }, { phase }).phase).toEqual(['Phase 2 / 3'])
})

test('a plane that was rebuilt has no images of the series', () => {
  expect(lines({ includePatientOnImage: true }, { plane: 'coronal' }).numbers).toEqual(['Coronal: 12/40', 'Se: 7'])
  expect(lines({ anonymize: true }, { plane: 'coronal' }).slice).toEqual(['Coronal: 12/40'])
})

test('after a calibration they state the size of a pixel by which lengths are measured', () => {
  expect(lines({}, { calibrated: { spacing: [0.7, 0.3], mark: '†' } }).technical).toEqual(['512 × 256', '0.3 × 0.7 mm/px †'])
})

test('on ultrasound they say only whose it is, and that only on request', () => {
  const written = (options: Parameters<typeof lines>[0]) => Object.entries(lines(options, { modality: 'US' })).filter(([, texts]) => texts.length > 0)
  expect(written({})).toEqual([])
  expect(written({ includePatientOnImage: true })).toEqual([['patient', ['DOE JOHN', '42', '31/01/1970 M', '05/03/2024 09:15:02', 'Ax T2 FSE']]])
})
