/**
 * Browsers play H.264 and HEVC out of an MP4. DICOM allows a transport stream as well, and some recorders write the bare
 * pictures: these are put into an MP4 as they are, without being coded anew.
 */
import { h264Pictures } from './h264-pictures.ts'

/** What an MP4 has to state and a stream of bare pictures does not. */
export type VideoShape = { readonly framesPerSecond: number; readonly columns: number; readonly rows: number }

const TS_SYNC = 0x47
/** A packet of a transport stream, alone or behind the four bytes of a time stamp. */
const TS_PACKETS = [{ first: 0, length: 188 }, { first: 4, length: 192 }]

export async function asMp4(stream: Uint8Array, codec: 'h264' | 'hevc', shape: VideoShape): Promise<Uint8Array> {
  if (isTransportStream(stream)) return fromTransportStream(stream)
  return codec === 'h264' && isBare(stream) ? fromPictures(stream, shape) : stream
}

function isTransportStream(stream: Uint8Array): boolean {
  return TS_PACKETS.some(({ first, length }) => [0, 1, 2].every((packet) => stream[first + packet * length] === TS_SYNC))
}

const PLAYABLE_SOUND: ReadonlySet<string | null> = new Set(['aac', 'mp3'])

/** Begins with the mark that stands before each part of a picture. */
function isBare([first, second, third, fourth]: Uint8Array): boolean {
  return first === 0 && second === 0 && (third === 1 || (third === 0 && fourth === 1))
}

/** Makes an MP4 of a transport stream. Fails when the stream holds no video that an MP4 can hold. */
async function fromTransportStream(stream: Uint8Array): Promise<Uint8Array> {
  const { BufferSource, BufferTarget, Conversion, Input, MPEG_TS, Mp4OutputFormat, Output } = await import('mediabunny')
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: 'in-memory' }), target: new BufferTarget() })
  const conversion = await Conversion.init({
    input: new Input({ source: new BufferSource(stream), formats: [MPEG_TS] }),
    output,
    // A browser that cannot play the sound would refuse the pictures with it.
    audio: async (track) => ({ discard: !PLAYABLE_SOUND.has(await track.getCodec()) }),
  })
  if (!conversion.utilizedTracks.some((track) => track.isVideoTrack())) throw new Error('The transport stream has no video to play')
  await conversion.execute()
  return new Uint8Array(output.target.buffer!)
}

async function fromPictures(stream: Uint8Array, { framesPerSecond, columns, rows }: VideoShape): Promise<Uint8Array> {
  const { codec, pictures } = h264Pictures(stream)
  const { BufferTarget, EncodedPacket, EncodedVideoPacketSource, Mp4OutputFormat, Output } = await import('mediabunny')
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: 'in-memory' }), target: new BufferTarget() })
  const source = new EncodedVideoPacketSource('avc')
  output.addVideoTrack(source)
  await output.start()
  const meta = { decoderConfig: { codec, codedWidth: columns, codedHeight: rows } }
  for (const { bytes, isKey, showingIndex } of pictures) {
    await source.add(new EncodedPacket(bytes, isKey ? 'key' : 'delta', showingIndex / framesPerSecond, 1 / framesPerSecond), meta)
  }
  await output.finalize()
  return new Uint8Array(output.target.buffer!)
}
