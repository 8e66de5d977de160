import { expect, it } from 'vitest'
import { PIXEL_DATA, parseDicomFile } from '#shared/dicom/dicom-data-set.ts'
import { makeDicom, type Attributes, type Encoding } from '../../../tests/dicom/make-dicom.ts'
import { overlaysOfFrame, storedOverlaysOf } from './overlay-planes.ts'

const overlay = (group: string, data: readonly number[], origin?: readonly number[]): Attributes => ({
  [`${group}0010:US`]: 3, [`${group}0011:US`]: 5, ...(origin && { [`${group}0050:SS`]: origin }), [`${group}3000:OW`]: Uint8Array.from(data),
})
const storedOf = (attributes: Attributes, encoding?: Encoding) => storedOverlaysOf(parseDicomFile(makeDicom(attributes, encoding), { until: PIXEL_DATA })!)
const planesOf = (...stored: Parameters<typeof storedOf>) =>
  storedOf(...stored).map(({ rows, columns, x, y, bits }) => ({ rows, columns, x, y, bits: [...bits] }))

it('finds each plane where it lies on the image', () => {
  const plane = { rows: 3, columns: 5, bits: [1, 2] }
  expect(planesOf({ ...overlay('6000', [1, 2], [10, 20]), ...overlay('601e', [1, 2], [-1, 0]), ...overlay('6004', [1, 2]) })).toEqual([
    { ...plane, x: 19, y: 9 }, { ...plane, x: 0, y: 0 }, { ...plane, x: -1, y: -2 },
  ])
  expect(planesOf({ '60000010:US': 3, '60000011:US': 6, '60003000:OW': Uint8Array.from([1, 2]) })).toEqual([])
  expect(planesOf({ ...overlay('6000', [2, 1]) }, { transferSyntax: 'bigEndian' })).toEqual([{ ...plane, x: 0, y: 0 }])
})

it.each<[name: string, more: Attributes, bitsOnFrames: readonly (readonly number[] | undefined)[]]>([
  ['all frames', {}, [[1, 2], [1, 2], [1, 2]]],
  ['the frame that it names', { '60000051:US': 2 }, [undefined, [1, 2], undefined]],
  // Each frame has 15 points, so the second begins with the last bit of a byte.
  ['as many frames as it has', { '60000015:IS': 2, '60003000:OW': Uint8Array.of(1, 0x82, 0x40, 3) }, [[1, 0x82], [0x81, 6], undefined]],
  ['frames from the second on', { '60000015:IS': 2, '60000051:US': 2, '60003000:OW': Uint8Array.of(1, 2, 0x40, 3) }, [undefined, [1, 2], [0x80, 6]]],
])('draws an overlay on %s', (_, more, bitsOnFrames) => {
  const overlays = storedOf({ ...overlay('6000', [1, 2]), ...more })
  const shown = bitsOnFrames.map((_, frame) => overlaysOfFrame(overlays, frame)[0]?.bits.subarray(0, 2))
  expect(shown.map((bits) => bits && [...bits])).toEqual(bitsOnFrames)
  expect(overlaysOfFrame(overlays, 1)).toBe(overlaysOfFrame(overlays, 1))
})
