import { expect, it } from 'vitest'
import { ultrasoundSpacing } from './ultrasound-spacing.ts'

const region = (deltaX: number, deltaY: number, { type = 1, units = 3 } = {}) => ({
  RegionDataType: type,
  PhysicalUnitsXDirection: units,
  PhysicalUnitsYDirection: units,
  PhysicalDeltaX: deltaX,
  PhysicalDeltaY: deltaY,
})
const flow = region(0.5, 0.5, { type: 2, units: 7 })
const calibrated = (rowMm: number, columnMm: number, source: string) => ({ status: 'calibrated', rowMm, columnMm, source })

it.each([
  ['stated spacing', { PixelSpacing: ['0.2', '0.3'] }, calibrated(0.2, 0.3, 'pixelSpacing')],
  ['a single value, then the detector', { PixelSpacing: [0.3], ImagerPixelSpacing: '0.2\\0.2' }, calibrated(0.2, 0.2, 'imagerPixelSpacing')],
  ['a spacing of zero', { PixelSpacing: [0, 0.3] }, { status: 'uncalibrated', reason: 'missing' }],
  ['nothing at all', {}, { status: 'uncalibrated', reason: 'missing' }],
  ['centimetres in x and y', { SequenceOfUltrasoundRegions: [region(0.01, 0.02)] }, calibrated(0.2, 0.1, 'ultrasoundRegion')],
  ['a sequence that came as its only item', { SequenceOfUltrasoundRegions: region(0.01, 0.01) }, calibrated(0.1, 0.1, 'ultrasoundRegion')],
  ['two like tissue regions beside one of flow', { SequenceOfUltrasoundRegions: [region(0.01, 0.01), flow, region(0.01, 0.01)] },
    calibrated(0.1, 0.1, 'ultrasoundRegion')],
  ['regions in other units only', { SequenceOfUltrasoundRegions: [flow] }, { status: 'uncalibrated', reason: 'invalid' }],
  ['one tissue region in other units', { SequenceOfUltrasoundRegions: [region(0.01, 0.01), region(1, 1, { units: 4 })] },
    { status: 'uncalibrated', reason: 'ambiguous' }],
  ['regions of different scale', { SequenceOfUltrasoundRegions: [region(0.01, 0.01), region(0.02, 0.02)] },
    { status: 'uncalibrated', reason: 'ambiguous' }],
])('reads %s', (_, header, expected) => {
  expect(ultrasoundSpacing(header)).toEqual(expected)
})
