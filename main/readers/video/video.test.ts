/*
 * Wraps video streams in ultrasound objects and checks what `extractEncapsulatedVideo` makes of
 * them: the same bytes, a newly built MP4 or an error. `file` puts a stream into a single
 * fragment, and `bytesOf` unwraps a successful reply. For rebuilt videos, `showingTimes` reads the
 * result back with mediabunny, so that the order of the pictures is compared and not the bytes.
 */
import { ALL_FORMATS, BufferSource, BufferTarget, Conversion, EncodedPacketSink, Input, MpegTsOutputFormat, Output } from 'mediabunny'
import { expect, test } from 'vitest'
import { CLIP } from '../../../tests/dicom/clip.ts'
import { makeDicom, type Attributes } from '../../../tests/dicom/make-dicom.ts'
import { extractEncapsulatedVideo } from './video.ts'

/**
 * Ten pictures a second put each picture on a tenth of a second, which `showingTimes` turns into
 * whole numbers.
 */
const ULTRASOUND: Attributes = { SOPClassUID: '1.2.840.10008.5.1.4.1.1.3.1', Rows: 32, Columns: 32, CineRate: 10 }
/**
 * Just a file type box of 0x14 = 20 bytes. It begins neither like bare H.264 nor like a transport
 * stream, so it must pass through unchanged.
 */
const MP4 = Buffer.from('\0\0\0\x14ftypisom\0\0\0\0isom', 'latin1')

const syntax = (end: number) => `1.2.840.10008.1.2.4.${end}`
const file = (stream: Uint8Array, end = 102, attributes: Attributes = {}) =>
  makeDicom({ ...ULTRASOUND, ...attributes }, { transferSyntax: syntax(end), frames: [[stream]] })

async function bytesOf(content: Uint8Array): Promise<Uint8Array<ArrayBuffer>> {
  const reply = await extractEncapsulatedVideo(content)
  if (!reply.ok) throw new Error(reply.error)
  return new Uint8Array(reply.bytes)
}

/** When each picture is shown, in the order in which they are decoded. */
async function showingTimes(video: Uint8Array<ArrayBuffer>) {
  const input = new Input({ source: new BufferSource(video), formats: ALL_FORMATS })
  const times: number[] = []
  // Packets come in the order of decoding, so these times are not sorted.
  for await (const { timestamp } of new EncodedPacketSink((await input.getPrimaryVideoTrack())!).packets()) times.push(Math.round(timestamp * 10))
  return { format: (await input.getFormat()).name, times }
}

/**
 * The second picture decoded is the fourth shown, at index 3. The clip has two such groups of ten,
 * and the second continues at 10.
 */
const ORDER = [0, 3, 1, 2, 6, 4, 5, 9, 7, 8]
const CLIP_AS_MP4 = { format: 'MP4', times: [...ORDER, ...ORDER.map((index) => index + 10)] }

test.each([
  [100, 'mpeg2', 'video/mpeg'],
  [101, 'mpeg2', 'video/mpeg'],
  [103, 'h264', 'video/mp4'],
  [108, 'hevc', 'video/mp4'],
])('transfer syntax %i holds %s', async (end, codec, mimeHint) => {
  // The video is spread over two frames and three fragments, one of them empty, and must come back
  // in one piece. The codec follows from the transfer syntax alone; the content is the same in
  // each row.
  const reply = await extractEncapsulatedVideo(makeDicom(ULTRASOUND, { transferSyntax: syntax(end), frames: [[MP4.subarray(0, 8), new Uint8Array(0)], [MP4.subarray(8)]] }))
  expect(reply).toMatchObject({ ok: true, codec, mimeHint })
  expect(reply.ok && Buffer.compare(reply.bytes, MP4)).toBe(0)
})

test('bare pictures and a transport stream become an MP4 that shows them in the right order', async () => {
  const fromPictures = await bytesOf(file(CLIP))
  expect(await showingTimes(fromPictures)).toEqual(CLIP_AS_MP4)

  const output = new Output({ format: new MpegTsOutputFormat(), target: new BufferTarget() })
  const conversion = await Conversion.init({ input: new Input({ source: new BufferSource(fromPictures), formats: ALL_FORMATS }), output })
  await conversion.execute()
  const stream = new Uint8Array(output.target.buffer!)
  // Makes sure that the second round really takes the path for transport streams.
  expect(stream[0]).toBe(0x47)
  expect(await showingTimes(await bytesOf(file(stream)))).toEqual(CLIP_AS_MP4)
})

const ITEM = Buffer.from([0xfe, 0xff, 0x00, 0xe0])
const withLength = (length: number) => Buffer.concat([ITEM, Buffer.from(Uint32Array.of(length).buffer)])
const whole = file(MP4)
/** The video's item has its head 8 bytes before it, and the end of the sequence behind it. */
const at = whole.indexOf(MP4)

// Cutting 8 bytes removes the end mark of the sequence, without which even complete fragments are
// refused. The row with something else puts an item end mark in its place. The huge length also
// runs past the end of the file, but the limit is checked first, hence `tooLarge`.
test.each([
  ['a file without a video', makeDicom(ULTRASOUND), 'notVideo'],
  ['fragments without content', file(new Uint8Array(0)), 'notVideo'],
  ['a missing end', whole.subarray(0, -8), 'readFailed'],
  ['a cut video', whole.subarray(0, at + 4), 'readFailed'],
  ['something else among the fragments', Buffer.concat([whole.subarray(0, -8), Buffer.from([0xfe, 0xff, 0x0d, 0xe0, 0, 0, 0, 0])]), 'readFailed'],
  ['a length beyond all limits', Buffer.concat([whole.subarray(0, at - 8), withLength(0xfffffff0)]), 'tooLarge'],
  ['no DICOM', Buffer.from('Dear colleague'), 'readFailed'],
])('refuses %s', async (_, content, error) => {
  expect(await extractEncapsulatedVideo(content)).toEqual({ ok: false, error })
})
