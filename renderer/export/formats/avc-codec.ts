/** Chooses bit rate and H.264 level of a video, so that fine structures stay sharp and common players can show it. */

export type VideoShape = { readonly width: number; readonly height: number; readonly fps: number }

/** More bits than usual for videos, since two slices differ more than two frames of a film. */
const BITS_PER_PIXEL = 0.6
const MIN_BITRATE = 2_000_000

export const bitrateOf = ({ width, height, fps }: VideoShape) => Math.max(MIN_BITRATE, Math.round(width * height * fps * BITS_PER_PIXEL))

/**
 * The levels of H.264. Each has its number and three limits: blocks of 16 x 16 pixels per frame, such blocks per
 * second, and bits per second.
 */
const AVC_LEVELS = [
  [30, 1620, 40_500, 12_500_000],
  [31, 3600, 108_000, 17_500_000],
  [32, 5120, 216_000, 25_000_000],
  [40, 8192, 245_760, 25_000_000],
  [42, 8704, 522_240, 62_500_000],
  [50, 22_080, 589_824, 168_750_000],
  [51, 36_864, 983_040, 300_000_000],
  [52, 36_864, 2_073_600, 300_000_000],
] as const

/** Answers the codec string of the lowest level of the High profile that allows such a video. */
export function avcCodecString(shape: VideoShape): string {
  const blocks = Math.ceil(shape.width / 16) * Math.ceil(shape.height / 16)
  const bitrate = bitrateOf(shape)
  const level = AVC_LEVELS.find(([, frame, second, bits]) => blocks <= frame && blocks * shape.fps <= second && bitrate <= bits) ?? AVC_LEVELS.at(-1)!
  return `avc1.6400${level[0].toString(16).padStart(2, '0')}`
}
