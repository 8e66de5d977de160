import { canEncodeVideo, Quality, type VideoEncodingConfig } from 'mediabunny'
import type { ExportSettings } from '#shared/windows/export-settings.ts'
import type { VideoShape } from '../formats/avc-codec.ts'
import { VIDEO_FORMATS } from '../formats/video-formats.ts'

/** Chooses the encoder for a video. Answers undefined when this browser cannot make such a video. */
export async function videoEncoding(format: ExportSettings['videoFormat'], shape: VideoShape): Promise<VideoEncodingConfig | undefined> {
  const { width, height, fps: frameRate } = shape
  const { bitrate, codecs } = VIDEO_FORMATS[format]
  // An encoder that is told to be fast drops frames.
  const common = { quality: new Quality({ bitrate: bitrate(shape) }), keyFrameInterval: 1, latencyMode: 'quality' } as const
  for (const { codec, ...options } of codecs(shape)) {
    if (await canEncodeVideo(codec, { ...common, ...options, width, height, frameRate })) return { ...common, ...options, codec }
  }
  return undefined
}
