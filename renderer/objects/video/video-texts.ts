import type { VideoCodec } from '#shared/dicom/object-records.ts'

const CODEC_NAMES: Readonly<Record<VideoCodec, string>> = { h264: 'H.264', mpeg2: 'MPEG-2', hevc: 'HEVC' }

export const videoCodecName = (codec: VideoCodec): string => CODEC_NAMES[codec]

/** Writes a time as minutes and seconds. */
export function formatVideoTime(seconds: number): string {
  const whole = Number.isFinite(seconds) && seconds > 0 ? Math.floor(seconds) : 0
  return [Math.floor(whole / 60), whole % 60].map((part) => String(part).padStart(2, '0')).join(':')
}
