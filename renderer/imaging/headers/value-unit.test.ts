import { registerDefaultProviders, utilities } from '@cornerstonejs/metadata'
import { expect, it } from 'vitest'
import { makeDicom, type Attributes } from '../../../tests/dicom/make-dicom.ts'
import { registerFrameHeaders } from './frame-header.ts'
import { valueUnitOf } from './value-unit.ts'

registerDefaultProviders()
registerFrameHeaders()

const SECONDARY_CAPTURE = '1.2.840.10008.5.1.4.1.1.7'
const SCALED = { RescaleSlope: 0.1, RescaleIntercept: 0 }
const FROM_AIR = { RescaleSlope: 0.1, RescaleIntercept: -1000 }
const measuredIn = (unit: string): Attributes => ({ '00409096:SQ': [{ '004008ea:SQ': [{ '00080100:SH': unit }] }] })

it.each<[name: string, attributes: Attributes, unit: string]>([
  ['a CT', { ...SCALED, RescaleType: 'HU' }, 'HU'],
  ['a CT that names no unit', FROM_AIR, 'HU'],
  ['a CT that calls its unit unspecified', { ...FROM_AIR, RescaleType: 'US' }, 'HU'],
  ['a CT that was not converted', { PixelRepresentation: 1 }, 'HU'],
  ['a dental scan with greys from 0 on', {}, 'raw'],
  ['a CT with a misspelt unit', { ...SCALED, RescaleType: 'Houndsfield Unit' }, 'HU'],
  ['a screen save of a CT', { SOPClassUID: SECONDARY_CAPTURE, RescaleSlope: 1, RescaleIntercept: 0 }, 'raw'],
  ['a CT slice that was captured with its values', { SOPClassUID: SECONDARY_CAPTURE, RescaleSlope: 1, RescaleIntercept: -1024 }, 'HU'],
  ['a captured CT slice that names its unit', { SOPClassUID: SECONDARY_CAPTURE, RescaleType: 'HU' }, 'HU'],
  ['a film of a CT that was stored as a slice', { '00080064:CS': 'DF' }, 'raw'],
  ['a screen save that was stored as a slice', { BitsAllocated: 8, RescaleSlope: 1, RescaleIntercept: 0, RescaleType: 'HU' }, 'raw'],
  ['a CT of 8 bits that was converted', { BitsAllocated: 8, RescaleSlope: 8, RescaleIntercept: -1024 }, 'HU'],
  ['a CT with its unit in small letters', { ...SCALED, RescaleType: 'hu' }, 'HU'],
  ['a map of blood flow', { ...SCALED, RescaleType: 'US', ...measuredIn('ml/100ml/s') }, ''],
  ['a frame with a map of blood flow', { ...SCALED, '52009229:SQ': [measuredIn('ml/100ml/s')] }, ''],
  ['a CT that names its unit by code', { ...FROM_AIR, ...measuredIn("[hnsf'U]") }, 'HU'],
  ['a CT whose unit is written in full', { ...SCALED, RescaleType: 'Hounsfield Units' }, 'HU'],
  ['a map of iodine', { ...SCALED, RescaleType: 'MGML' }, 'mg/ml'],
  ['a map of atomic numbers', { ...SCALED, RescaleType: 'Z_EFF' }, 'Zeff'],
  ['a map in a unit of its own', { Modality: 'MR', ...SCALED, RescaleType: 'mm2/s' }, 'mm2/s'],
  ['an MR', { Modality: 'MR' }, 'raw'],
  ['an MR that was converted', { Modality: 'MR', ...SCALED, RescaleType: 'US' }, ''],
  ['an uptake', { Modality: 'PT', ...SCALED, '00541001:CS': 'BQML' }, 'Bq/ml'],
  ['an uptake by weight', { Modality: 'PT', ...SCALED, '00541001:CS': 'GML' }, 'g/ml'],
  ['an MR with numbers between 0 and 1', { Modality: 'MR', ...SCALED, RescaleType: 'normalized' }, ''],
  ['a dose', { Modality: 'RTDOSE', '3004000E:DS': 0.001, '30040002:CS': 'GY' }, 'Gy'],
  ['a dose relative to another', { Modality: 'RTDOSE', '3004000E:DS': 0.001, '30040002:CS': 'RELATIVE' }, ''],
])('knows the unit of %s', async (name, attributes, unit) => {
  await utilities.addDicomPart10Instance(name, new Uint8Array(makeDicom({ RescaleType: undefined, ...attributes })))
  expect(valueUnitOf(name)).toBe(unit)
})
