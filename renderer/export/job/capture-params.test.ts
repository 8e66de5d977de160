import { expect, test } from 'vitest'
import { DEFAULT_EXPORT_SETTINGS, type ExportSettings } from '#shared/windows/export-settings.ts'
import { buildCaptureParams, type CapturedCell } from './capture-params.ts'

const cell: CapturedCell = {
  viewportId: 'cell',
  patient: { patientName: 'Doe^Jane', modality: 'CT' },
  image: { sliceIndex: 3, sliceTotal: 28, sliceInfo: { sliceThickness: 5 }, voi: { wl: 40, ww: 80 } },
}
const paramsFor = (settings: Partial<ExportSettings>) => buildCaptureParams(cell, { ...DEFAULT_EXPORT_SETTINGS, ...settings })

test('a video has a resolution of its own', () => {
  const resolutions = [
    paramsFor({ kind: 'seriesVideo', videoResolution: '4k' }),
    paramsFor({ kind: 'seriesVideo', videoResolution: undefined }),
    paramsFor({ resolution: 'scale200' }),
  ].map(({ resolution }) => resolution)
  expect(resolutions).toEqual(['4k', '1080p', 'scale200'])
})

test('labels, which may name the patient, never go with an anonymous picture', () => {
  expect(paramsFor({ anonymize: true })).toMatchObject({ anonymize: true, includeLabels: false, includeMeasurements: true })
})

test('the corner texts tell of the image on screen', () => {
  expect(paramsFor({}).overlayContext).toEqual({
    patientName: 'Doe^Jane', modality: 'CT', sliceThickness: 5, wl: 40, ww: 80, sliceIndex: 3, sliceTotal: 28,
  })
})
