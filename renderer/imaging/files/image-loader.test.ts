import path from 'node:path'
import { deflateRawSync } from 'node:zlib'
import { registerDefaultProviders } from '@cornerstonejs/metadata'
import { expect, it, vi } from 'vitest'
import { fileMeta, makeDicom, type Attributes, type Encoding } from '../../../tests/dicom/make-dicom.ts'
import { findDecodersIn } from '../decoding/compressed-samples.ts'
import { decodeFrame, type FrameTask } from '../decoding/decode-frame.ts'
import type { UnreadableImageError } from '../decoding/unreadable-image.ts'
import { pixelValueAt } from '../headers/pixel-values.ts'
import { initialRange } from '../headers/initial-window.ts'
import { imageIdsForInstance, mayBeShownNow } from './image-ids.ts'
import { loadImage, takeImage } from './image-loader.ts'

// Node has no workers like those of a page, so frames are decoded in the test's own thread.
vi.mock('../decoding/decode-pool.ts', () => ({
  async decodeBeside(kind: FrameTask, copyBytes: () => FrameTask) {
    await Promise.resolve()
    const stored = copyBytes()
    return decodeFrame({ ...kind, ...stored, bytes: structuredClone(stored.bytes, { transfer: [stored.bytes.buffer] }) })
  },
}))
registerDefaultProviders()
/** In a page each decoder finds its own files; here their folders must be named. */
const findDecoder = (name: string) => findDecodersIn(path.resolve(import.meta.dirname, `../../../node_modules/@cornerstonejs/codec-${name}/dist`))
findDecoder('charls')

let files = 0

async function load(file: Uint8Array, frame = 0) {
  vi.stubGlobal('vexa', { readFile: async () => new Uint8Array(file), hasFileGrown: async () => false })
  const ids = await imageIdsForInstance({ filePath: `/${++files}`, hasPixelData: true, numberOfFrames: frame + 1 })
  return loadImage(ids[frame]!)
}

const wide = (...values: number[]) => new Uint8Array(Uint16Array.from(values).buffer)
const deep = (...values: number[]) => new Uint8Array(Uint32Array.from(values).buffer)
const table = (first: number, ...values: number[]) => ({ '00283002:US': [values.length, first & 0xffff, 16], '00283006:OW': wide(...values) })

const row = (columns: number, more: Attributes): Attributes => ({ Rows: 1, Columns: columns, ...more })
const colour = (photometric: string, more: Attributes): Attributes => ({
  Rows: 1, SamplesPerPixel: 3, BitsAllocated: 8, PhotometricInterpretation: photometric, ...more,
})
/** The attributes of an image whose pixels are in another element than PixelData. */
const others = { PixelData: undefined, Rows: 1, SamplesPerPixel: 1, PhotometricInterpretation: 'MONOCHROME2' }
const stream = (transferSyntax: string, base64: string): Encoding => ({ transferSyntax, frames: [[Buffer.from(base64, 'base64')]] })

const JPEG_LS = stream('1.2.840.10008.1.2.4.80', '/9j/9wARCAADAAQDAREAAhEAAxEA/9oACAEBAAAAAIAA4AB3IICFAgIQ4oD/2gAIAQIAAAAAAAABYgADuW4ICFAgIQ4o/9oACAEDAAAAAAAAAcYAA7luCAhQICEOKP/Z')
const JPEG_LOSSLESS = stream('1.2.840.10008.1.2.4.70', '/9j/wwAREAADAAQDABEAAREAAhEA/8QAFwABAQEBAAAAAAAAAAAAAAAADQoPEP/aAAwDAAABAAIAAQAA7H//AD//AEABAAQAEABAAQAEABAAQALALALAEABAAQAEABAAQAEABAAQALALALAEABAAQAEABAAQAEABAAQAP//Z')
/** Made with GDCM of 16 x 16 pixels, 9 in the left half and 10 in the right one. */
const JPEG_2000 = stream('1.2.840.10008.1.2.4.90', '/0//UQApAAAAAAAQAAAAEAAAAAAAAAAAAAAAEAAAABAAAAAAAAAAAAABBwEB/1IADAAAAAEAAwQEAAH/XAANQEBISFBISFBISFD/ZAAqAAFDcmVhdGVkIGJ5IEdEQ00vT3BlbkpQRUcgdmVyc2lvbiAyLjUuMP+QAAoAAAAAABkAAf+Tz7QUCIGNFb+AgID/2QA=')

const cut = (encoding: Encoding, bytes: number): Encoding => ({ ...encoding, frames: encoding.frames!.map(([frame]) => [frame!.subarray(0, -bytes)]) })

it.each<[name: string, attributes: Attributes, encoding: Encoding, pixels: readonly number[]]>([
  ['graphics above the 12 bits of a pixel', row(2, { BitsStored: 12, PixelData: wide(0x8123, 0x4fff) }), {}, [0x123, 0xfff]],
  ['12 bits at the upper end', row(2, { BitsStored: 12, HighBit: 15, PixelData: wide(0x1230, 0xffff) }), {}, [0x123, 0xfff]],
  ['12 bits with a sign', row(2, { BitsStored: 12, PixelRepresentation: 1, PixelData: wide(0x0fff, 0x07ff) }), {}, [-1, 2047]],
  ['8 bits with a sign', row(2, { BitsAllocated: 8, PixelRepresentation: 1, PixelData: Uint8Array.of(255, 100) }), {}, [-1, 100]],
  ['32 bits', row(2, { BitsAllocated: 32, PixelData: deep(7, 3_000_000_000) }), {}, [7, 3_000_000_000]],
  ['a fractional slope', row(3, { RescaleSlope: 0.5, RescaleIntercept: -1, PixelData: wide(0, 1, 4) }), {}, [-1, -0.5, 1]],
  ['a negative slope', row(3, { RescaleSlope: -2, RescaleIntercept: 10, PixelData: wide(0, 5, 20) }), {}, [10, 0, -30]],
  ['a dose', row(2, { Modality: 'RTDOSE', '3004000E:DS': 0.5, PixelData: wide(2, 5) }), {}, [1, 2.5]],
  ['a modality table', row(4, { '00283000:SQ': [table(2, 7, 300, 5)], PixelData: wide(0, 2, 3, 9) }), {}, [7, 7, 300, 5]],
  ['a modality table from below zero', row(3, { PixelRepresentation: 1, '00283000:SQ': [table(-1, 7, 300, 5)], PixelData: wide(0xffff, 0, 1) }), {}, [7, 300, 5]],
  ['single bits', row(9, { BitsAllocated: 1, PixelData: Uint8Array.of(0b10000110, 1) }), {}, [0, 1, 1, 0, 0, 0, 0, 1, 1]],
  ['8 bits in big endian words', { ...others, Columns: 3, BitsAllocated: 8, '7FE00010:OW': Uint8Array.of(2, 1, 0, 3) }, { transferSyntax: 'bigEndian' }, [1, 2, 3]],
  ['floating point', { ...others, Columns: 2, BitsAllocated: 32, '7FE00008:OF': new Uint8Array(Float32Array.of(0.25, -3).buffer) }, {}, [0.25, -3]],
  ['double precision', { ...others, Columns: 2, BitsAllocated: 64, '7FE00009:OD': new Uint8Array(Float64Array.of(0.25, -3).buffer) }, {}, [0.25, -3]],

  ['colour with odd rows and columns', colour('RGB', { Columns: 1, PixelData: Uint8Array.of(1, 2, 3) }), {}, [1, 2, 3]],
  ['colour of 16 bits', colour('RGB', { Columns: 1, BitsAllocated: 16, PixelData: wide(0, 0x8080, 0xffff) }), {}, [0, 128, 255]],
  ['colour of 32 bits', colour('RGB', { Columns: 1, BitsAllocated: 32, PixelData: deep(0, 0x80808080, 0xffffffff) }), {}, [0, 128, 255]],
  ['colour in planes', colour('RGB', { Columns: 2, PlanarConfiguration: 1, PixelData: Uint8Array.of(1, 2, 3, 4, 5, 6) }), {}, [1, 3, 5, 2, 4, 6]],
  ['two pixels that share their colour', colour('YBR_FULL_422', { Columns: 2, PixelData: Uint8Array.of(0, 200, 128, 128) }), {}, [0, 0, 0, 200, 200, 200]],
  ['the retired partial range', colour('YBR_PARTIAL_422', { Columns: 2, PixelData: Uint8Array.of(16, 235, 128, 128) }), {}, [0, 0, 0, 255, 255, 255]],
  ['a palette', row(2, {
    BitsAllocated: 8, PhotometricInterpretation: 'PALETTE COLOR', PixelData: Uint8Array.of(0, 5),
    '00281101:US': [2, 0, 16], '00281102:US': [2, 0, 16], '00281103:US': [2, 0, 16],
    '00281201:OW': wide(0, 0xff00), '00281202:OW': wide(0x100, 0x200), '00281203:OW': wide(0x300, 0x400),
  }), {}, [0, 1, 3, 255, 2, 4]],

  // The segments: the entry 0, a line up to 0x900, and the same line once more.
  ['a palette in segments', row(4, {
    BitsAllocated: 8, PhotometricInterpretation: 'PALETTE COLOR', PixelData: Uint8Array.of(0, 1, 3, 6),
    ...Object.fromEntries([1, 2, 3].flatMap((colour) => [
      [`0028110${colour}:US`, [7, 0, 16]], [`0028122${colour}:OW`, wide(0, 1, 0, 1, 3, 0x900 * colour, 2, 1, 6, 0)],
    ])),
  }), {}, [0, 0, 0, 3, 6, 9, 9, 18, 27, 9, 18, 27]],

  // Made with DCMTK from the samples x * 1000 + y * 40, 4088 + x, x * 500 + y * 60 and x * 30 + y * 10 + sample * 50.
  ['a lossless JPEG with a point transform', { Rows: 3, Columns: 4, BitsStored: 12 },
    stream('1.2.840.10008.1.2.4.57', '/9j/4AAQSkZJRgABAQAAAQABAAD/wwALEAADAAQBAREA/8QAFwABAQEBAAAAAAAAAAAAAAAAAwgEDv/aAAgBAQAGAALn/wDvq+r61Kq6lVf/2Q=='),
    [0, 1000, 2000, 3000, 40, 1040, 2040, 3040, 80, 1080, 2080, 3080]],
  ['a lossless JPEG that foretells the mean of two neighbours', { Rows: 3, Columns: 4, PixelRepresentation: 1 },
    stream('1.2.840.10008.1.2.4.57', '/9j/4AAQSkZJRgABAQAAAQABAAD/wwALEAADAAQBAREA/8QAFwAAAwEAAAAAAAAAAAAAAAAAAAEQAv/aAAgBAQAHAACbeaMlf///2Q=='),
    [0, 1, 2, 3, -2, -1, 0, 1, -4, -3, -2, -1]],
  ['lossless JPEG colour of 16 bits', colour('RGB', { Rows: 3, Columns: 4, BitsAllocated: 16 }),
    JPEG_LOSSLESS,
    [0, 32, 64, 16, 48, 80, 32, 64, 96, 48, 80, 112, 3]],
  ['JPEG colour of 12 bits', colour('YBR_FULL', { Rows: 8, Columns: 8, BitsAllocated: 16, BitsStored: 12 }),
    stream('1.2.840.10008.1.2.4.51', '/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDAAEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQH/2wBDAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQH/wQARDAAIAAgDAREAAhEBAxEB/8QAFAABAAAAAAAAAAAAAAAAAAAAC//EABQQAQAAAAAAAAAAAAAAAAAAAAD/xAAVAQEBAAAAAAAAAAAAAAAAAAANDv/EABQRAQAAAAAAAAAAAAAAAAAAAAD/2gAMAwEAAhEDEQA/AAbwdesOh//Z'),
    [249, 62, 12, 249, 62, 12]],
  ['the brightest pixels of a JPEG with 12 bits', { Rows: 8, Columns: 8, BitsStored: 12 },
    stream('1.2.840.10008.1.2.4.51', '/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDAAEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQH/wQALDAAIAAgBAREA/8QAFAABAAAAAAAAAAAAAAAAAAAAA//EABsQAAAHAQAAAAAAAAAAAAAAAAAFDi0yTFHs/9oACAEBAAA/ADLVzxRa63LstyPg/9k='),
    [4088, 4089, 4090, 4091, 4092, 4093, 4094, 4095]],
  ['a progressive JPEG with 12 bits', { Rows: 8, Columns: 8, BitsStored: 12 },
    stream('1.2.840.10008.1.2.4.55', '/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDAAEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQH/wgALDAAIAAgBAREA/8QAFAABAAAAAAAAAAAAAAAAAAAACf/aAAgBAQAAAAEn/wD/xAAWEAADAAAAAAAAAAAAAAAAAAAACQz/2gAIAQEAAQUCnGl3H//EABoQAAAHAAAAAAAAAAAAAAAAAAAIJURXYnX/2gAIAQEABj8CIihxw3zaj//EABQQAQAAAAAAAAAAAAAAAAAAAAD/2gAIAQEAAT8hSn//2gAIAQEAAAAQf//EABQQAQAAAAAAAAAAAAAAAAAAAAD/2gAIAQEAAT8QdP8A/9k='),
    [0, 500, 1000, 1500, 2000, 2500, 3000, 3500, 60, 560]],
  ['JPEG-LS colour in planes', colour('RGB', { Rows: 3, Columns: 4 }), JPEG_LS,
    [0, 50, 100, 30, 80, 130, 60, 110, 160, 90, 140, 190, 10]],
  ['JPEG-LS without its end marker', colour('RGB', { Rows: 3, Columns: 4 }), cut(JPEG_LS, 2), [0, 50, 100, 30, 80, 130, 60, 110, 160, 90, 140, 190, 10]],
  ['the header of an earlier compression', colour('YBR_FULL_422', { Rows: 3, Columns: 4 }), JPEG_LS, [0, 50, 100, 30, 80, 130]],
  ['RLE colour of 16 bits', colour('RGB', { Rows: 3, Columns: 4, BitsAllocated: 16, BitsStored: 8 }),
    stream('1.2.840.10008.1.2.5', 'BgAAAEAAAABGAAAAVgAAAFwAAABsAAAAcgAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAP0A/QD9AAMAHjxaAwooRmQDFDJQbgD9AP0A/QADMlBujAM8WniWA0ZkgqAA/QD9AP0AA2SCoL4DboyqyAN4lrTSAA=='),
    [0, 50, 100, 30, 80, 130, 60, 110, 160, 90, 140, 190, 10]],
])('takes %s for what they are', async (_, attributes, encoding, expected) => {
  const image = await load(makeDicom(attributes, encoding))
  const pixels = [...image.getPixelData()].slice(0, expected.length)
  // Lossy compression rounds, so a pixel may be off by one.
  pixels.forEach((pixel, at) => expect(Math.abs(pixel - expected[at]!), `pixel ${at} is ${pixel}`).toBeLessThanOrEqual(encoding.frames ? 1 : 0))
})

it('shows an image whose file is hardly longer than its pixels to each of two who ask at once, and to a third one later', async () => {
  vi.stubGlobal('vexa', { readFile: async () => new Uint8Array(makeDicom(row(10_000, { PixelData: wide(...Array<number>(10_000).fill(7)) }))) })
  const [imageId] = await imageIdsForInstance({ filePath: `/${++files}`, hasPixelData: true })
  const images = [...(await Promise.all([takeImage(imageId!), takeImage(imageId!)])), await takeImage(imageId!)]
  expect(images.map((image) => image.getPixelData().at(-1))).toEqual([7, 7, 7])
})

it('holds an image whose file could not be had for worth another try, also once somebody else has read the file', async () => {
  const readFile = vi.fn().mockRejectedValueOnce(new Error('ENOENT')).mockResolvedValue(new Uint8Array(makeDicom(row(1, { PixelData: wide(1) }))))
  vi.stubGlobal('vexa', { readFile, hasFileGrown: async () => false })
  const instance = { filePath: `/${++files}`, hasPixelData: true }
  await expect(imageIdsForInstance(instance)).rejects.toThrow('ENOENT')
  const [imageId] = await imageIdsForInstance(instance)
  expect(await mayBeShownNow(imageId!)).toBe(true)
})

it('gives up a cut file that has grown before, but not any more', async () => {
  const whole = new Uint8Array(makeDicom(row(4, { PixelData: wide(1, 2, 3, 4) })))
  const readFile = vi.fn().mockResolvedValueOnce(whole.slice(0, -6)).mockImplementation(async () => whole.slice(0, -4))
  vi.stubGlobal('vexa', { readFile, hasFileGrown: async (_: string, length: number) => length < whole.length - 4 })
  const [imageId] = await imageIdsForInstance({ filePath: `/${++files}`, hasPixelData: true })
  await expect(takeImage(imageId!)).rejects.toThrow()
  expect([readFile.mock.calls.length, await mayBeShownNow(imageId!)]).toEqual([2, false])
})

it('finds a frame of single bits that begins within a byte', async () => {
  const file = makeDicom(row(3, { BitsAllocated: 1, NumberOfFrames: 2, PixelData: Uint8Array.of(0b101011) }))
  expect([...(await load(file, 1)).getPixelData()]).toEqual([1, 0, 1])
})

it.each<[name: string, attributes: Attributes, column: number, value: number, stored: number]>([
  ['a slope', { RescaleSlope: 0.1, RescaleIntercept: -5 }, 1, -4, 10],
  ['a table', { '00283000:SQ': [table(0, 7, 7, 7)] }, 1, 7, 10],
  ['an absurd slope', { RescaleSlope: 1e300, RescaleIntercept: '-1e300' }, 1, 10, 10],
  ['32 bits', { Columns: 1, BitsAllocated: 32, PixelData: deep(1_387_500_001) }, 0, 1_387_500_001, 1_387_500_001],
  ['fractions', { Columns: 1, BitsAllocated: 32, PixelData: undefined, '7FE00008:OF': new Uint8Array(Float32Array.of(0.0008).buffer) }, 0, 0.0008, Math.fround(0.0008)],
])('reads a pixel behind %s as the modality has it, and as the file does', async (_, more, column, value, stored) => {
  const { imageId } = await load(makeDicom(row(2, { PixelData: wide(0, 10), ...more })))
  expect(pixelValueAt(imageId, column, 0)).toMatchObject({ value: expect.closeTo(value), stored })
})

it('gives no Hounsfield units to a page in colour that a CT scanner has made', async () => {
  const { imageId } = await load(makeDicom(colour('RGB', { Columns: 1, Modality: 'CT', PixelData: Uint8Array.of(7, 8, 9) })))
  expect(pixelValueAt(imageId, 0, 0)).toEqual({ value: 7, unit: 'raw' })
})

it.each<[name: string, attributes: Attributes, lower: number, upper: number]>([
  ['greys for a screen', { Modality: 'US', BitsAllocated: 8, PixelData: Uint8Array.of(20, 60, 130, 200) }, 0, 255],
  ['a few labels', { BitsAllocated: 8, PixelData: Uint8Array.of(0, 1, 2, 3) }, 0, 3],
  ['a label on a background that does not count', { BitsAllocated: 8, '00280120:US': 0, PixelData: Uint8Array.of(0, 7, 7, 0) }, 0, 7],
  ['labels on such a background', { BitsAllocated: 8, '00280120:US': 0, PixelData: Uint8Array.of(0, 1, 2, 3) }, 0, 3],
  ['a CT that is filled up with another value than it declares', {
    PixelRepresentation: 1, '00280120:SS': -2000, PixelData: wide(-3024 & 0xffff, -2001 & 0xffff, -900 & 0xffff, 90),
  }, -900, 90],
  ['an image that is filled up', { PixelRepresentation: 1, '00280120:SS': -2000, RescaleIntercept: -10, PixelData: wide(0xf830, 0, 90, 0xf830) }, -10, 80],
])('finds a window for %s', async (_, attributes, lower, upper) => {
  const image = await load(makeDicom(row(4, attributes)))
  expect(initialRange(image.imageId, image)).toEqual({ lower, upper })
})

/** An RLE frame of two segments, one for each byte of a pixel: four times 0, and four times 1. */
const RLE_FRAME = Buffer.concat([Buffer.from(Uint32Array.of(2, 64, 66, ...Array.from({ length: 13 }, () => 0)).buffer), Buffer.of(0xfd, 0, 0xfd, 1)])
const rle = (attributes: Attributes) => makeDicom(attributes, { transferSyntax: '1.2.840.10008.1.2.5', frames: [[RLE_FRAME]] })
const DELIMITER_BYTES = 8
const ones = (encoding?: Encoding) => makeDicom(row(4, { PixelData: wide(1, 1, 1, 1) }), encoding)
const OPENING = Buffer.from('DICM'.padStart(132, '\0'))
const [EXPLICIT_META, DEFLATED_META] = ['1.2.840.10008.1.2.1', '1.2.840.10008.1.2.1.99'].map((syntax) => fileMeta(syntax, {})) as [Buffer, Buffer]

it('finds compressed frames, of which some lie in pieces, by the table that tells where each begins', async () => {
  const second = Buffer.concat([RLE_FRAME.subarray(0, -1), Buffer.of(7)])
  const frames = [[RLE_FRAME.subarray(0, 40), RLE_FRAME.subarray(40)], [second]]
  const file = makeDicom(row(4, { NumberOfFrames: 2 }), { transferSyntax: '1.2.840.10008.1.2.5', frames }).toString('latin1')
  const headBytes = 8
  const starts = Buffer.from(Uint32Array.of(0, RLE_FRAME.length + 2 * headBytes).buffer).toString('latin1')
  const withTable = Buffer.from(file.replace('\xfe\xff\0\xe0\0\0\0\0', `\xfe\xff\0\xe0\x08\0\0\0${starts}`), 'latin1')
  const pixels = [await load(withTable, 0), await load(withTable, 1)].map((image) => [...image.getPixelData()])
  expect(pixels).toEqual([[1, 1, 1, 1], [7, 7, 7, 7]])
})

it.each<[name: string, transferSyntax: string, frames: Encoding['frames']]>([
  ['RLE in pieces', '1.2.840.10008.1.2.5', [[RLE_FRAME.subarray(0, 40), RLE_FRAME.subarray(40)], [RLE_FRAME]]],
  ['a format without a marker', '1.2.840.10008.1.2.8.1', [[deflateRawSync(wide(5, 5, 5, 5))], [deflateRawSync(wide(1, 1, 1, 1))]]],
])('finds the second of two frames where the header claims five: %s', async (_, transferSyntax, frames) => {
  const file = makeDicom(row(4, { NumberOfFrames: 5 }), { transferSyntax, frames })
  expect([...(await load(file, 1)).getPixelData()]).toEqual([1, 1, 1, 1])
})

it.each<[name: string, file: Buffer]>([
  ['without the delimiter behind its last fragment', rle(row(4, {})).subarray(0, -DELIMITER_BYTES)],
  ['whose fragments have a length together', Buffer.from(
    rle(row(4, {})).toString('latin1').replace('OB\0\0\xff\xff\xff\xff', 'OB\0\0\x58\0\0\0'), 'latin1',
  )],
  ['with nonsense in a private sequence', Buffer.from(
    makeDicom(row(4, { '00211010:UN': Buffer.from('nonsense'), PixelData: wide(1, 1, 1, 1) })).toString('latin1').replace('\x21\0\x10\x10UN', '\x21\0\x10\x10SQ'), 'latin1',
  )],
  ['with an item that has lost its sequence', Buffer.from(
    makeDicom(row(4, { '00211010:UN': Buffer.from('nonsense'), PixelData: wide(1, 1, 1, 1) })).toString('latin1')
      .replace('\x21\0\x10\x10UN\0\0\x08', '\xfe\xff\0\xe0\x0c\0\0\0\0'), 'latin1',
  )],
  // The only item of the sequence holds one element of 4 bytes.
  ['with a sequence that an archive did not know', makeDicom(row(4, {
    PixelData: wide(1, 1, 1, 1), '00081140:UN': Buffer.from('feff00e00c0000000800551104000000312e3200', 'hex'),
  }))],
  ['of which only the pixels are big endian', Buffer.from(
    makeDicom(row(4, { PixelData: wide(256, 256, 256, 256) }), { transferSyntax: 'implicit' }).toString('latin1')
      .replace('1.2.840.10008.1.2\0', '1.2.840.113619.5.2'), 'latin1',
  )],
  ['that begins with its data set', ones({ meta: false })],
  ['with the meta header of another encoding behind its own', Buffer.concat([OPENING, EXPLICIT_META, DEFLATED_META, ones({ meta: false })])],
  ['that begins twice', Buffer.concat([OPENING, EXPLICIT_META, ones()])],
])('shows a file %s', async (_, file) => {
  expect([...(await load(file)).getPixelData()]).toEqual([1, 1, 1, 1])
})

it.each<[name: string, file: Buffer, reason: UnreadableImageError['reason']]>([
  ['65,535 samples for each pixel', makeDicom({ SamplesPerPixel: 65535, PixelData: wide(0) }), 'unsupported'],
  ['more columns than graphics can draw', makeDicom(row(20_000, { PixelData: wide(...Array<number>(20_000).fill(1)) })), 'tooLarge'],
  ['65,535 rows in a few bytes', makeDicom({ Rows: 65535, PixelData: wide(0) }), 'damaged'],
  ['65,535 rows in a few compressed bytes', rle({ Rows: 65535 }), 'damaged'],
  ['RLE runs that end early', makeDicom(row(200, { Rows: 2 }), { transferSyntax: '1.2.840.10008.1.2.5', frames: [[RLE_FRAME]] }), 'damaged'],
  ['other rows than its codestream', makeDicom(colour('RGB', { Rows: 4, Columns: 4 }), JPEG_LS), 'damaged'],
  ['fewer bits than its codestream', makeDicom(colour('RGB', { Rows: 3, Columns: 4 }), JPEG_LOSSLESS), 'damaged'],
  ['fewer bits than its RLE runs', makeDicom(row(4, { BitsAllocated: 8 }), { transferSyntax: '1.2.840.10008.1.2.5', frames: [[RLE_FRAME]] }), 'damaged'],
  ['a palette without colours', makeDicom({ PhotometricInterpretation: 'PALETTE COLOR' }), 'unsupported'],
  ['no pixels', makeDicom({ PixelData: undefined, Rows: 8 }), 'noPixels'],
])('says why it cannot show a file with %s', async (_, file, reason) => {
  await expect(load(file)).rejects.toMatchObject({ reason })
})

it('refuses a lossless JPEG that ends early', async () => {
  const file = makeDicom(colour('RGB', { Rows: 3, Columns: 4, BitsAllocated: 16 }), cut(JPEG_LOSSLESS, 40))
  await expect(load(file)).rejects.toThrow('ends early')
})

it('takes nothing for the picture of a damaged file that a decoder still holds from the one before', async () => {
  findDecoder('openjpeg')
  const attributes = { Rows: 16, Columns: 16, BitsAllocated: 8 }
  expect((await load(makeDicom(attributes, JPEG_2000))).getPixelData()).toContain(10)
  await expect(load(makeDicom(attributes, cut(JPEG_2000, 20)))).rejects.toMatchObject({ reason: 'damaged' })
})

it.each<[name: string, attributes: Attributes, base64: string, pixels: readonly number[]]>([
  // One of the decoded pixels is 1048, more than 10 bits can hold.
  ['white that lossy compression has made brighter still', { BitsStored: 10 },
    '/0//UQApAAAAAAAQAAAAEAAAAAAAAAAAAAAAEAAAABAAAAAAAAAAAAABDwEB/1IADAAAAAEAAwQEAAH/XAANQICIiJCIiJCIiJD/ZAAqAAFDcmVhdGVkIGJ5IEdEQ00vT3BlbkpQRUcgdmVyc2lvbiAyLjUuMP+QAAoAAAAAACwAAf+T35A4CPfe60hiI8A4IAlYwBwYFyuiwD9QUCIaDyhf/9k=',
    [0, 0, 0, 0, 0, 0, 0, 980, 976, 1012, 1023, 1020]],
  ['8 bits below zero', { BitsAllocated: 8, PixelRepresentation: 1 },
    '/0//UQApAAAAAAAQAAAAEAAAAAAAAAAAAAAAEAAAABAAAAAAAAAAAAABhwEB/1IADAAAAAEAAwQEAAH/XAANQEBISFBISFBISFD/ZAAqAAFDcmVhdGVkIGJ5IEdEQ00vT3BlbkpQRUcgdmVyc2lvbiAyLjUuMP+QAAoAAAAAADcAAf+T34AwCUCOK9B/x9oKAAjwmym/x9oQABcrtDy5Y7Z/x9oOACFuB6talL//2Q==',
    [-100, -100, -100, -100, -100, -100, -100, -100, 100]],
  ['values below zero that the header calls unsigned', {},
    '/0//UQApAAAAAAAQAAAAEAAAAAAAAAAAAAAAEAAAABAAAAAAAAAAAAABjwEB/1IADAAAAAEAAAQEAAH/XAAEQID/ZAAlAAFDcmVhdGVkIGJ5IE9wZW5KUEVHIHZlcnNpb24gMi41LjD/kAAKAAAAAABFAAH/k8H+DMARUFMZCq6u4Ug7/0B2mNnZ8iAAAAAAAGEZs+R+inCPuU0R9ymiPuU0R9ymiPuU0SEv/3//2Q==',
    [-2048, -2048, -2048, -2048, -2048, -2048, -2048, -2048, 40]],
  ['the same in a whole JP2 file', {},
    'AAAADGpQICANCocKAAAAFGZ0eXBqcDIgAAAAAGpwMiAAAAAtanAyaAAAABZpaGRyAAAAEAAAABAAAY8HAAAAAAAPY29scgEAAAAAABEAAAC3anAyY/9P/1EAKQAAAAAAEAAAABAAAAAAAAAAAAAAABAAAAAQAAAAAAAAAAAAAY8BAf9SAAwAAAABAAAEBAAB/1wABECA/2QAJQABQ3JlYXRlZCBieSBPcGVuSlBFRyB2ZXJzaW9uIDIuNS4w/5AACgAAAAAARQAB/5PB/gzAEVBTGQquruFIO/9AdpjZ2fIgAAAAAABhGbPkfopwj7lNEfcpoj7lNEfcpoj7lNEhL/9//9k=',
    [-2048, -2048, -2048, -2048, -2048, -2048, -2048, -2048, 40]],
])('takes from a JPEG 2000 %s', async (_, attributes, base64, pixels) => {
  findDecoder('openjpeg')
  const image = await load(makeDicom({ Rows: 16, Columns: 16, ...attributes }, stream('1.2.840.10008.1.2.4.91', base64)))
  expect([...image.getPixelData()].slice(0, pixels.length)).toEqual(pixels)
})

it('takes JPEG for red, green and blue where only the header says so', async () => {
  findDecoder('libjpeg-turbo-8bit')
  const file = makeDicom(colour('RGB', { Rows: 8, Columns: 8 }), stream('1.2.840.10008.1.2.4.50', '/9j/2wBDAAEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQH/wAARCAAIAAgDABEAAREAAhEA/8QAFQABAQAAAAAAAAAAAAAAAAAACgj/xAAUEAEAAAAAAAAAAAAAAAAAAAAA/9oADAMAAAEAAgAAPwBICHxj3//Z'))
  expect([...(await load(file)).getPixelData()].slice(0, 3)).toEqual([200, 100, 50])
})
