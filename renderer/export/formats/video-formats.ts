/** Every kind of video that an export can make. The library that writes videos is loaded only when one is exported. */
import type { ParseKeys } from 'i18next'
import type { OutputFormat, VideoEncodingConfig } from 'mediabunny'
import type { ExportSettings } from '#shared/windows/export-settings.ts'
import type { FailureReason } from '../job/export-failure.ts'
import { avcCodecString, bitrateOf, type VideoShape } from './avc-codec.ts'
import type { FileFormat } from './file-format.ts'

type VideoFormat = FileFormat & {
  /** The advice below the list of formats. */
  readonly hint: ParseKeys<'common'>
  readonly container: () => Promise<OutputFormat>
  /** In bits per second. */
  readonly bitrate: (shape: VideoShape) => number
  /** The codecs to try, the best one first, since not every browser can encode all of them. */
  readonly codecs: (shape: VideoShape) => readonly Pick<VideoEncodingConfig, 'codec' | 'fullCodecString'>[]
  /** Tells the user that the browser can encode none of the codecs. */
  readonly unsupported: FailureReason
}

export const VIDEO_FORMATS = {
  webm: {
    name: 'exportModal.formatWebm', filter: 'exportFilters.videoWebm', extensions: ['webm'], hint: 'exportModal.formatWebmHint',
    container: async () => new (await import('mediabunny')).WebMOutputFormat(),
    bitrate: () => 8_000_000,
    codecs: () => [{ codec: 'vp9' }, { codec: 'vp8' }],
    unsupported: 'videoRecordingFailed',
  },
  mp4: {
    name: 'exportModal.formatMp4', filter: 'exportFilters.videoMp4', extensions: ['mp4'], hint: 'exportModal.formatMp4Hint',
    // With the index at the front, players can start before they have read the whole file.
    container: async () => new (await import('mediabunny')).Mp4OutputFormat({ fastStart: 'reserve' }),
    bitrate: bitrateOf,
    codecs: (shape) => [{ codec: 'avc', fullCodecString: avcCodecString(shape) }, { codec: 'avc' }],
    unsupported: 'mp4Unsupported',
  },
} as const satisfies Record<ExportSettings['videoFormat'], VideoFormat>
