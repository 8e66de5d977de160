import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { deflateRawSync } from 'node:zlib'
import { afterAll, describe, expect, test } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { fileMeta, makeDicom, type Attributes, type Encoding } from '../../tests/dicom/make-dicom.ts'
import { makeDicomdir } from '../../tests/dicom/make-dicomdir.ts'
import { frameAttributes } from '../../tests/dicom/make-enhanced.ts'
import { hasSamples, sampleFolder } from '../../tests/dicom/sample-files.ts'
import { parseFileHeader, parseFileHeaderSync, parseHeaderOfBytes, type HeaderParseResult } from './parse-file.ts'

const folder = mkdtempSync(path.join(tmpdir(), 'parse-file-'))
afterAll(() => rmSync(folder, { recursive: true }))

/** All three ways of reading a header must agree. */
async function parse(content: Uint8Array | string): Promise<HeaderParseResult> {
  const file = path.join(folder, 'file')
  writeFileSync(file, content)
  const result = parseFileHeaderSync(file)
  expect(await parseFileHeader(file)).toEqual(result)
  expect(parseHeaderOfBytes(file, Buffer.from(content))).toEqual(result)
  return result
}

const parseMade = async (attributes?: Attributes, encoding?: Encoding): Promise<InstanceRecord | undefined> =>
  (await parse(makeDicom(attributes, encoding))).instance

describe('a slice reads the same', () => {
  const slice: Attributes = {
    Rows: 512,
    Columns: 300,
    PatientName: 'Doe^Jane',
    PatientID: 'P7',
    PatientBirthDate: '19700102',
    PatientSex: 'F',
    AccessionNumber: 'A8',
    StudyID: 'S9',
    InstitutionName: 'Clinic',
    StudyDate: '20240305',
    AcquisitionDate: '20240306',
    StudyTime: '101500',
    AcquisitionTime: '101600',
    StudyDescription: 'Head',
    SeriesDescription: 'Axial',
    ImageType: ['ORIGINAL', 'PRIMARY '],
    AngioFlag: 'y ',
    InstanceNumber: '12  ',
    ImagePositionPatient: [1.5, -2, 3e1, 4],
    PixelSpacing: ['0.5', 'abc', '0.7'],
    SliceThickness: [1, 2],
    ImageOrientationPatient: [1, 0],
    NumberOfFrames: 20_000,
    // Scanners put much more before the image than its description.
    '00291010:OB': new Uint8Array(20_000),
    ReferencedImageSequence: [{ ReferencedSOPInstanceUID: '1.2', InstanceNumber: 99, Rows: 1 }],
    PixelData: new Uint8Array(100),
  }
  const encodings: Encoding[] = [
    ...['explicit', 'implicit', 'bigEndian', 'deflated'].map((transferSyntax) => ({ transferSyntax })),
    { transferSyntax: '1.2.840.10008.1.2.4.90', frames: [[new Uint8Array(5)]], undefinedLengths: true },
    { transferSyntax: 'implicit', undefinedLengths: true },
    { preamble: false },
    { meta: false },
    { meta: false, transferSyntax: 'implicit' },
    { meta: false, transferSyntax: 'bigEndian' },
  ]
  test.each(encodings)('%o', async (encoding) => {
    const record = await parseMade(slice, encoding)
    expect(record).toMatchObject({
      rows: 512,
      columns: 300,
      patientName: 'Doe^Jane',
      patientId: 'P7',
      patientBirthDate: '19700102',
      patientSex: 'F',
      accessionNumber: 'A8',
      institutionName: 'Clinic',
      studyDate: '20240305',
      studyTime: '101500',
      acquisitionTime: '101600',
      studyDescription: 'Head',
      seriesDescription: 'Axial',
      imageType: ['ORIGINAL', 'PRIMARY'],
      angioFlag: true,
      instanceNumber: 12,
      imagePositionPatient: [1.5, -2, 30],
      pixelSpacing: [0.5, 0.7],
      numberOfFrames: 20_000,
      frameCountTruncated: true,
      hasPixelData: true,
    })
    expect(record).not.toHaveProperty('sliceThickness')
    expect(record).not.toHaveProperty('imageOrientationPatient')
  })
})

test.each<[string, Attributes, Partial<InstanceRecord>]>([
  ['a report', { SOPClassUID: '1.2.840.10008.5.1.4.1.1.88.22', Modality: 'SR' }, { kind: 'report', hasPixelData: false }],
  ['an image without pixels', { PixelData: undefined }, { hasPixelData: false }],
  ['raw data of a scanner', { PixelData: undefined, '7fe10010:OB': new Uint8Array(50_000) }, { hasPixelData: false }],
  ['offsets before the pixels', { '7fe00001:OV': new Uint8Array(16) }, { hasPixelData: true }],
  ['a header beyond the limit', { '00291010:OB': new Uint8Array(9_000_000) }, { hasPixelData: true }],
  ['an image whose series stands far down', { '00091010:OB': new Uint8Array(9_000_000) }, { hasPixelData: true }],
  ['long contours', { Modality: 'RTSTRUCT', PixelData: undefined, '30060050:UN': new Uint8Array(9_000_000) }, { hasPixelData: false }],
])('pixels of %s', async (_, attributes, expected) => {
  expect(await parseMade(attributes)).toMatchObject(expected)
})

const jpeg = { transferSyntax: '1.2.840.10008.1.2.4.50', frames: [[new Uint8Array(30_000)]] }
test.each<[string, Uint8Array, true | undefined]>([
  ['a whole image', makeDicom(), undefined],
  ['one without its last, empty byte', makeDicom().subarray(0, -1), undefined],
  ['one that was copied in part', makeDicom().subarray(0, -20), true],
  ['a whole compressed image', makeDicom({}, jpeg), undefined],
  ['one without its end mark', makeDicom({}, jpeg).subarray(0, -8), undefined],
  ['one that was copied in part, compressed', makeDicom({}, jpeg).subarray(0, -1000), true],
])('damage shows in the record: %s', async (_, content, isDamaged) => {
  const { instance } = await parse(content)
  expect([instance?.hasPixelData, instance?.isDamaged]).toEqual([true, isDamaged])
})

const pixels = (frames: number) => ({ Rows: 4, Columns: 4, PixelData: new Uint8Array(frames * 32) })
test.each<[string, Attributes, Encoding, Partial<InstanceRecord>]>([
  ['all its frames', { NumberOfFrames: 3, ...pixels(3) }, {}, { numberOfFrames: 3 }],
  ['one of thousands', { NumberOfFrames: 10_000, ...pixels(1) }, {}, { numberOfFrames: 10_000, framesHeld: 1 }],
  ['less than a frame', { NumberOfFrames: 2, ...pixels(0.5) }, {}, { numberOfFrames: 2, framesHeld: 1 }],
  ['one of thousands, compressed', { NumberOfFrames: 10_000 }, jpeg, { numberOfFrames: 10_000, framesHeld: 1 }],
  ['frames in fragments that were not read', { NumberOfFrames: 9 }, { ...jpeg, frames: Array.from({ length: 9 }, () => [new Uint8Array(9000)]) }, { numberOfFrames: 9 }],
  ['frames of single bits', { NumberOfFrames: 4, BitsAllocated: 1, Rows: 3, Columns: 3, PixelData: new Uint8Array(6) }, {}, { numberOfFrames: 4 }],
  ['frames of halved colour', { NumberOfFrames: 2, SamplesPerPixel: 3, PhotometricInterpretation: 'YBR_FULL_422', BitsAllocated: 8, ...pixels(2) }, {}, { numberOfFrames: 2 }],
])('a header may claim more frames than there are: %s', async (_, attributes, encoding, expected) => {
  const { numberOfFrames, framesHeld } = (await parseMade(attributes, encoding))!
  expect({ numberOfFrames, ...(framesHeld && { framesHeld }) }).toEqual(expected)
})

test('the only frame that is there lies where the header says', async () => {
  const places = [5, 8].map((z) => ({ ImagePositionPatient: [0, 0, z], ImageOrientationPatient: [1, 0, 0, 0, 1, 0] }))
  expect(await parseMade({ NumberOfFrames: 2, ...frameAttributes(undefined, places), ...pixels(1) })).toMatchObject({ framesHeld: 1, imagePositionPatient: [0, 0, 5] })
})

const threeFrames = makeDicom({ NumberOfFrames: 3 }, { ...jpeg, frames: Array.from({ length: 3 }, () => [new Uint8Array(100)]) })
test.each<[string, Uint8Array]>([
  ['have a length together', Buffer.from(threeFrames.toString('latin1').replace('OB\0\0\xff\xff\xff\xff', 'OB\0\0\x4c\x01\0\0'), 'latin1')],
  ['are still being copied', threeFrames.subarray(0, -150)],
])('no frame is given up whose fragments %s', async (_, content) => {
  expect((await parse(content)).instance?.framesHeld).toBeUndefined()
})

test('descriptions of frames that lie nowhere are not read through', async () => {
  const frames = Array.from({ length: 2000 }, (_, index) => ({ InstanceNumber: index }))
  expect(await parseMade({ Modality: 'OPT', NumberOfFrames: 2000, '52009230:SQ': frames })).toMatchObject({ hasPixelData: true })
})

test.each<[string, number, Partial<InstanceRecord>]>([
  ['a single frame, however much stands before it', 1, { imagePositionPatient: [1, 2, 3], pixelSpacing: [0.5, 0.25], rescale: [1, -5] }],
  ['several frames what they have in common, and where each lies', 2, {
    pixelSpacing: [0.5, 0.25],
    frames: [{ frame: 0, imagePositionPatient: [1, 2, 3], rescale: [1, -5] }, { frame: 1, imagePositionPatient: [1, 2, 4], rescale: [2, -5] }],
  }],
])('an enhanced file tells of %s', async (_, frames, expected) => {
  const ofEach = Array.from({ length: frames }, (_, frame) => ({ ImagePositionPatient: [1, 2, 3 + frame], RescaleSlope: 1 + frame, RescaleIntercept: -5 }))
  const { imagePositionPatient, pixelSpacing, rescale, frames: places } = (await parseMade({
    NumberOfFrames: frames, '00291010:OB': new Uint8Array(16_000), ...frameAttributes({ PixelSpacing: [0.5, 0.25], ImageOrientationPatient: [1, 0, 0, 0, 1, 0] }, ofEach),
  }))!
  expect({ imagePositionPatient, pixelSpacing, rescale, frames: places }).toEqual(expected)
})

test('items of a private sequence of unknown length are skipped, whatever their encoding', async () => {
  const content: Attributes = { '00091010:UN': Buffer.alloc(0), '00091011:SQ': [{ Rows: 1 }, { PatientName: 'Other' }] }
  const file = makeDicom(content, { undefinedLengths: true })
  const at = file.indexOf(Buffer.from([0x09, 0, 0x11, 0x10, 0x53, 0x51]))
  file.write('UN', at + 4)
  expect((await parse(file)).instance).toMatchObject({ rows: 8, patientName: 'Doe^Jane' })
})

test('an element of no known kind hides none behind it', async () => {
  const file = makeDicom({ '00091010:LO': 'other' })
  file.write('??', file.indexOf(Buffer.from([0x09, 0, 0x10, 0x10])) + 4)
  expect((await parse(file)).instance).toMatchObject({ rows: 8, patientName: 'Doe^Jane', hasPixelData: true })
})

test('a long element that does not tell its kind hides none behind it', async () => {
  const length = 100_000
  const file = makeDicom({ '00091010:OB': new Uint8Array(length) })
  const kind = file.indexOf(Buffer.from([0x09, 0, 0x10, 0x10])) + 4
  const withoutKind = Buffer.concat([file.subarray(0, kind), Buffer.from(Uint32Array.of(length).buffer), file.subarray(kind + 8)])
  expect((await parse(withoutKind)).instance).toMatchObject({ rows: 8, patientName: 'Doe^Jane', hasPixelData: true })
})

test('a truncated file gives what it has', async () => {
  const file = makeDicom({ PatientName: 'Doe^Jane' })
  const name = file.indexOf('Doe^Jane')
  const uids = file.indexOf('MONOCHROME2')
  expect((await parse(file.subarray(0, uids))).instance).toMatchObject({ patientName: 'Doe^Jane', hasPixelData: false })
  expect(await parse(file.subarray(0, name))).toEqual({ refusal: 'unparsable' })
})

const meta = (syntax: string): Buffer => Buffer.concat([Buffer.from('DICM'.padStart(132, '\0')), fileMeta(syntax, {})])

describe('refuses by name', () => {
  const bomb = deflateRawSync(new Uint8Array(200_000_000))
  const nested = Buffer.concat(Array.from({ length: 100_000 }, () => Buffer.from('080040115351 0000ffffffff feff00e0ffffffff'.replaceAll(' ', ''), 'hex')))
  test.each<[string, Uint8Array | string, string]>([
    ['an empty file', '', 'empty'],
    ['a text', 'Dear colleague, the images are on the other disc. '.repeat(1000), 'notDicom'],
    ['noise', Uint8Array.from({ length: 100_000 }, (_, index) => (index * 7919) % 251), 'notDicom'],
    ['a marker without content', 'DICM'.padStart(132, '\0'), 'unparsable'],
    ['an archive bomb', Buffer.concat([meta('1.2.840.10008.1.2.1.99'), bomb]), 'unparsable'],
    ['a damaged archive', Buffer.concat([meta('1.2.840.10008.1.2.1.99'), Buffer.alloc(500, 0xff)]), 'unparsable'],
    ['a list of other files', makeDicomdir([{ path: 'IM1' }]), 'directory'],
    ['an image of no series', makeDicom({ SeriesInstanceUID: undefined, Rows: 128, Columns: 128 }), 'unidentified'],
    ['a data set of no study', makeDicom({ StudyInstanceUID: undefined }, { meta: false }), 'unidentified'],
    ['endless nesting', Buffer.concat([meta('1.2.840.10008.1.2.1'), nested]), 'unidentified'],
  ])('%s', async (_, content, refusal) => {
    expect(await parse(content)).toEqual({ refusal })
  })

  test('what cannot be read', async () => {
    for (const file of [folder, path.join(folder, 'nothing')]) {
      expect(parseFileHeaderSync(file)).toEqual({ refusal: 'unreadable' })
      expect(await parseFileHeader(file)).toEqual({ refusal: 'unreadable' })
    }
  })
})

describe.skipIf(!hasSamples)('odd files of other makers', () => {
  const results = (hasSamples ? readdirSync(path.join(sampleFolder, 'odd-files')) : []).map(
    (name) => [name, parseFileHeaderSync(path.join(sampleFolder, 'odd-files', name))] as const,
  )

  test('names stand in their own script', () => {
    const names = results.map(([name, { instance }]) => [name.replace('.dcm', ''), instance?.patientName])
    expect(Object.fromEntries(names)).toMatchObject({
      chrArab: 'قباني^لنزار',
      chrFren: 'Buc^Jérôme',
      chrGreek: 'Διονυσιος',
      chrH31: 'Yamada^Tarou=山田^太郎=やまだ^たろう',
      chrH32: 'ﾔﾏﾀﾞ^ﾀﾛｳ=山田^太郎=やまだ^たろう',
      chrHbrw: 'שרון^דבורה',
      chrI2: 'Hong^Gildong=洪^吉洞=홍^길동',
      chrJapMultiExplicitIR6: 'やまだ^たろう',
      chrKoreanMulti: '김희중',
      chrRuss: 'Люкceмбypг',
      chrX1: 'Wang^XiaoDong=王^小東=',
      chrX2: 'Wang^XiaoDong=王^小东=',
    })
  })

  test('only files that belong to no study are refused', () => {
    const refused = results.flatMap(([name, { refusal }]) => (refusal ? [`${name} ${refusal}`] : []))
    expect(refused).toEqual([
      'UN_sequence.dcm unidentified',
      'chrSQEncoding.dcm unidentified',
      'chrSQEncoding1.dcm unidentified',
      'empty_charset_LEI.dcm unidentified',
      'meta_missing_tsyntax.dcm unidentified',
      'nested_priv_SQ.dcm unidentified',
      'no_meta.dcm notDicom',
      'no_meta_group_length.dcm unidentified',
      'priv_SQ.dcm unidentified',
    ])
  })
})
