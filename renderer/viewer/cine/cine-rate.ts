/** Frames per second at which a series plays. */
import { numbersOf, type ImageHeader } from '../../imaging/index.ts'

export const CINE_FPS_DEFAULT = 15
export const CINE_FPS_MIN = 1
export const CINE_FPS_MAX = 60

/** Whole frames, because the rate is shown and stepped as a whole number. */
export function clampCineFps(fps: number): number {
  return Math.min(CINE_FPS_MAX, Math.max(CINE_FPS_MIN, Math.round(fps)))
}

/** The rate that the image's file asks for. */
export function cineFpsOf(header: ImageHeader | undefined): number {
  // The list of frame times begins with a 0: nothing passes before the first frame.
  const first = (keyword: string) => numbersOf(header?.[keyword]).find((value) => value > 0) ?? 0
  const asked = [
    first('RecommendedDisplayFrameRate'),
    first('CineRate'),
    1000 / first('FrameTime'),
    1000 / first('FrameTimeVector'),
  ]
  const fps = asked.find((rate) => Number.isFinite(rate) && rate > 0)
  return fps === undefined ? CINE_FPS_DEFAULT : clampCineFps(fps)
}
