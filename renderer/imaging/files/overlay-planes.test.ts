import { expect, it } from 'vitest'
import { PIXEL_DATA, parseDicomFile } from '#shared/dicom/dicom-data-set.ts'
import { makeDicom, type Attributes, type Encoding } from '../../../tests/dicom/make-dicom.ts'
import { overlayPlanesOf } from './overlay-planes.ts'

const overlay = (group: string, data: readonly number[], origin?: readonly number[]): Attributes => ({
  [`${group}0010:US`]: 3, [`${group}0011:US`]: 5, ...(origin && { [`${group}0050:SS`]: origin }), [`${group}3000:OW`]: Uint8Array.from(data),
})
const planesOf = (attributes: Attributes, encoding?: Encoding) =>
  overlayPlanesOf(parseDicomFile(makeDicom(attributes, encoding), { until: PIXEL_DATA })!).map(({ bits, ...plane }) => ({ ...plane, bits: [...bits] }))

it('finds each plane where it lies on the image', () => {
  const plane = { rows: 3, columns: 5, bits: [1, 2] }
  expect(planesOf({ ...overlay('6000', [1, 2], [10, 20]), ...overlay('601e', [1, 2], [-1, 0]), ...overlay('6004', [1, 2]) })).toEqual([
    { ...plane, x: 19, y: 9 }, { ...plane, x: 0, y: 0 }, { ...plane, x: -1, y: -2 },
  ])
  expect(planesOf({ '60000010:US': 3, '60000011:US': 6, '60003000:OW': Uint8Array.from([1, 2]) })).toEqual([])
  expect(planesOf({ ...overlay('6000', [2, 1]) }, { transferSyntax: 'bigEndian' })).toEqual([{ ...plane, x: 0, y: 0 }])
})
