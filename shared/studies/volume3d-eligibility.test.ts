import { expect, test } from 'vitest'
import type { InstanceRecord } from '../images/instance-record.ts'
import type { CheckedSeries } from './volume-eligibility.ts'
import { checkVolume3dEligibility, isMrAngioSeries } from './volume3d-eligibility.ts'

const stack = (count: number, spacing = 1, changes: Partial<InstanceRecord> = {}): InstanceRecord[] =>
  Array.from({ length: count }, (_, index) => ({
    filePath: `${index}`, hasPixelData: true, rows: 256, columns: 256,
    imagePositionPatient: [0, 0, index * spacing], imageOrientationPatient: [1, 0, 0, 0, 1, 0], ...changes,
  }))
const mr = (instances: InstanceRecord[], seriesDescription?: string): CheckedSeries => ({ modality: 'MR', instances, seriesDescription })

test.each<[string, string | undefined, CheckedSeries]>([
  ['60 MR slices', undefined, mr(stack(60))],
  ['59 MR slices', 'mr_too_few_slices', mr(stack(59))],
  ['20 MR slices', 'too_few_slices', mr(stack(20))],
  ['slices 2.0009 mm apart', undefined, mr(stack(60, 2.0009))],
  ['slices 2.002 mm apart', 'mr_thick_slices', mr(stack(60, 2.002))],
  ['thick slices of a CT', undefined, { modality: 'CT', instances: stack(40, 5) }],
  ['a MIP by its name', 'mr_derived_series', mr(stack(60), 'Ax T1 mip')],
  ['a MIP by its image type', 'mr_derived_series', mr(stack(60, 1, { imageType: ['DERIVED', 'Projection Image '] }))],
  ['a name with MIP in a word', undefined, mr(stack(60), 'PREMIPLAN')],
  ['a CT in colour', 'in_colour', { modality: 'CT', instances: stack(60, 1, { isInColour: true }) }],
  ['an ultrasound', 'unsupported_modality', { modality: 'US', instances: stack(60) }],
])('%s: %s', (_, code, series) => {
  const eligibility = checkVolume3dEligibility(series)
  expect(eligibility.ok ? undefined : eligibility.code).toBe(code)
})

test.each([
  ['TOF_3D', true], ['mra head', true], ['PC-VIPR', true], ['ANGIOGRAPHY', true], ['PCASL', false], ['NEUROANGIO', false], [undefined, false],
])('takes "%s" for a series of vessels: %s', (seriesDescription, isAngio) => {
  expect(isMrAngioSeries(stack(1, 1, { seriesDescription }))).toBe(isAngio)
  expect(isMrAngioSeries(stack(1, 1, { seriesDescription, angioFlag: true }))).toBe(true)
})
