/** Finds how many images per second a series is played with. */
import { numbersOf, type ImageHeader } from '../../imaging/index.ts'

export const CINE_FPS_DEFAULT = 15
export const CINE_FPS_MIN = 1
export const CINE_FPS_MAX = 60

/** The rate is a whole number, because it is shown as one and changes in steps of one. */
export function clampCineFps(fps: number): number {
  return Math.min(CINE_FPS_MAX, Math.max(CINE_FPS_MIN, Math.round(fps)))
}

/** The rate that the image's file asks for, if it does. */
export function statedFpsOf(header: ImageHeader | undefined): number | undefined {
  // The list of frame times begins with 0, because no time passes before the first frame.
  const first = (keyword: string) => numbersOf(header?.[keyword]).find((value) => value > 0) ?? 0
  const asked = [
    first('RecommendedDisplayFrameRate'),
    first('CineRate'),
    1000 / first('FrameTime'),
    1000 / first('FrameTimeVector'),
  ]
  const fps = asked.find((rate) => Number.isFinite(rate) && rate > 0)
  return fps && clampCineFps(fps)
}
