import type { VideoCodec } from '#shared/dicom/object-records.ts'
import type { ListedObject } from '#shared/images/listed-object.ts'

/** Types as most recorders write them. The browser is asked whether it can play these. */
const USUAL_TYPES: Readonly<Record<VideoCodec, string>> = {
  mpeg2: 'video/mpeg',
  h264: 'video/mp4; codecs="avc1.640029"',
  hevc: 'video/mp4; codecs="hvc1.1.6.L123.B0"',
}

export type LoadedVideo = {
  readonly ok: true
  readonly address: string
  readonly codec: VideoCodec
  /** Whether the browser knows nothing of this kind of file. */
  readonly isRefused: boolean
  /** Whether the browser knows the codec. A file that it then cannot play is damaged. */
  readonly isKnownCodec: boolean
}

/** Hands the bytes of a video to the browser. The page keeps only their address, and gives them back with `releaseVideo`. */
export async function loadVideo(filePath: string, listed: ListedObject) {
  const reply = await vexa.readEncapsulatedVideo(filePath, listed)
  if (!reply.ok) return reply
  const { bytes, mimeHint, codec } = reply
  const address = URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>], { type: mimeHint }))
  const canPlay = (type: string) => document.createElement('video').canPlayType(type) !== ''
  return { ok: true, address, codec, isRefused: !canPlay(mimeHint), isKnownCodec: canPlay(USUAL_TYPES[codec]) } satisfies LoadedVideo
}

export const releaseVideo = ({ address }: LoadedVideo) => URL.revokeObjectURL(address)
