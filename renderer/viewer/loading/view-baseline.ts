/** The view right after loading, to which "Reset view" returns. */
import { windowFromRange, type StackView, type VoiRange } from '../../imaging/index.ts'

const CLOSE = 1e-3

const close = (a = 0, b = 0) => Math.abs(a - b) <= CLOSE * Math.max(1, Math.abs(a), Math.abs(b))

/** As the user reads it in the corner. */
function sameWindow(a: VoiRange | undefined, b: VoiRange | undefined): boolean {
  const [one, other] = [a, b].map((range) => range && windowFromRange(range))
  return one?.wl === other?.wl && one?.ww === other?.ww
}

/** Inversion, flips and rotation have switches of their own. */
export function isViewModified(now: StackView, baseline: StackView): boolean {
  return (
    !sameWindow(now.range, baseline.range) ||
    !close(now.camera.zoom, baseline.camera.zoom) ||
    !close(now.camera.pan?.[0], baseline.camera.pan?.[0]) ||
    !close(now.camera.pan?.[1], baseline.camera.pan?.[1])
  )
}
