/** The view right after loading, to which "Reset view" returns. */
import { sameRange, type StackView, type VoiRange } from '../imaging/index.ts'

const CLOSE = 1e-3

const close = (a = 0, b = 0) => Math.abs(a - b) <= CLOSE * Math.max(1, Math.abs(a), Math.abs(b))

function roundedRange({ range }: StackView): VoiRange | undefined {
  return range && { lower: Math.round(range.lower), upper: Math.round(range.upper) }
}

/** Inversion, flips and rotation have switches of their own. */
export function isViewModified(now: StackView, baseline: StackView): boolean {
  return (
    !sameRange(roundedRange(now), roundedRange(baseline)) ||
    !close(now.camera.zoom, baseline.camera.zoom) ||
    !close(now.camera.pan?.[0], baseline.camera.pan?.[0]) ||
    !close(now.camera.pan?.[1], baseline.camera.pan?.[1])
  )
}
