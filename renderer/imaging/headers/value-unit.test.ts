import { registerDefaultProviders, utilities } from '@cornerstonejs/metadata'
import { expect, it } from 'vitest'
import { makeDicom, type Attributes } from '../../../tests/dicom/make-dicom.ts'
import { valueUnitOf } from './value-unit.ts'

registerDefaultProviders()

const SECONDARY_CAPTURE = '1.2.840.10008.5.1.4.1.1.7'
const SCALED = { RescaleSlope: 0.1, RescaleIntercept: 0 }

it.each<[name: string, attributes: Attributes, unit: string]>([
  ['a CT', { ...SCALED, RescaleType: 'HU' }, 'HU'],
  ['a CT that names no unit', SCALED, 'HU'],
  ['a CT that calls its unit unspecified', { ...SCALED, RescaleType: 'US' }, 'HU'],
  ['a CT that was not converted', {}, 'HU'],
  ['a screen save of a CT', { SOPClassUID: SECONDARY_CAPTURE, RescaleSlope: 1, RescaleIntercept: 0 }, 'raw'],
  ['a CT slice that was captured with its values', { SOPClassUID: SECONDARY_CAPTURE, RescaleSlope: 1, RescaleIntercept: -1024 }, 'HU'],
  ['a captured CT slice that names its unit', { SOPClassUID: SECONDARY_CAPTURE, RescaleType: 'HU' }, 'HU'],
  ['a film of a CT that was stored as a slice', { '00080064:CS': 'DF' }, 'raw'],
  ['a map of iodine', { ...SCALED, RescaleType: 'MGML' }, 'mg/ml'],
  ['a map of atomic numbers', { ...SCALED, RescaleType: 'Z_EFF' }, 'Zeff'],
  ['a map in a unit of its own', { Modality: 'MR', ...SCALED, RescaleType: 'mm2/s' }, 'mm2/s'],
  ['an MR', { Modality: 'MR' }, 'raw'],
  ['an MR that was converted', { Modality: 'MR', ...SCALED, RescaleType: 'US' }, ''],
  ['an uptake', { Modality: 'PT', ...SCALED, '00541001:CS': 'BQML' }, 'BQML'],
  ['a dose', { Modality: 'RTDOSE', '3004000E:DS': 0.001, '30040002:CS': 'GY' }, 'Gy'],
  ['a dose relative to another', { Modality: 'RTDOSE', '3004000E:DS': 0.001, '30040002:CS': 'RELATIVE' }, ''],
])('knows the unit of %s', async (name, attributes, unit) => {
  await utilities.addDicomPart10Instance(name, new Uint8Array(makeDicom(attributes)))
  expect(valueUnitOf(name)).toBe(unit)
})
