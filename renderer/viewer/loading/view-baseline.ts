/** The view right after loading, to which "Reset view" returns. */
import { windowFromRange, type Presentation, type VoiRange } from '../../imaging/index.ts'

const CLOSE = 1e-3

const close = (a: number, b: number) => Math.abs(a - b) <= CLOSE * Math.max(1, Math.abs(a), Math.abs(b))

/** As the user reads it in the corner. */
function sameWindow(a: VoiRange | undefined, b: VoiRange | undefined): boolean {
  const [one, other] = [a, b].map((range) => range && windowFromRange(range))
  return one?.wl === other?.wl && one?.ww === other?.ww
}

/** Inversion, flips and rotation have switches of their own. */
export function isViewModified(now: Presentation, baseline: Presentation): boolean {
  return (
    !sameWindow(now.range, baseline.range) ||
    !close(now.zoom, baseline.zoom) ||
    !close(now.centre[0], baseline.centre[0]) ||
    !close(now.centre[1], baseline.centre[1])
  )
}
