/** Tells whether a drawing still shows the lesion that was saved, or another one that the user has drawn instead. */
import { spansOf, touch } from '../../../workers/lesions/drawing/spans.ts'
import { FINE, type Region } from '../../../workers/lesions/region.ts'
import { isEmpty, type LesionDrawing } from '../../lesions/index.ts'
import { outlinedSlices } from '../measured/outlined-slices.ts'
import type { Stack } from '../measured/stack.ts'

/** What a lesion covers on a slice, in pixels. Where only diameters are known, that is the box around them. */
type Part = { readonly slice: number; readonly left: number; readonly right: number; readonly top: number; readonly bottom: number; readonly region?: Region }

function partsOf(drawing: LesionDrawing, stack: Stack): readonly Part[] {
  if (drawing.regions.size > 0) {
    return outlinedSlices(drawing, stack).map(({ slice, region }) => {
      const { x, y, width, height, resolution = 1 } = region
      return { slice, left: x / resolution, right: (x + width) / resolution, top: y / resolution, bottom: (y + height) / resolution, region }
    })
  }
  const lines = Object.values(drawing.lines)
  const slices = [...lines.map(({ image }) => image), ...Object.values(drawing.marks)].flatMap((uid) => stack.indices.get(uid) ?? [])
  if (lines.length === 0 || slices.length === 0) return []
  const ends = lines.flatMap(({ from, to }) => [from, to])
  const [columns, rows] = [ends.map(([x]) => x), ends.map(([, y]) => y)]
  const box = { left: Math.min(...columns), right: Math.max(...columns), top: Math.min(...rows), bottom: Math.max(...rows) }
  const first = Math.min(...slices)
  return Array.from({ length: Math.max(...slices) - first + 1 }, (_, at) => ({ slice: first + at, ...box }))
}

const overlap = (one: Part, other: Part): boolean =>
  one.left <= other.right && other.left <= one.right && one.top <= other.bottom && other.top <= one.bottom
  && (!one.region || !other.region || touch(spansOf(one.region, FINE), spansOf(other.region, FINE)))

/** The part on this slice. Between two outlined slices these are the parts on both sides. */
function partsAt(parts: readonly Part[], slice: number): readonly Part[] {
  const after = parts.findIndex((part) => part.slice >= slice)
  if (after < 0) return []
  return parts[after]!.slice === slice ? [parts[after]!] : after === 0 ? [] : [parts[after - 1]!, parts[after]!]
}

const reaches = (from: readonly Part[], to: readonly Part[]): boolean =>
  from.some((part) => partsAt(to, part.slice).some((other) => overlap(part, other)))

/** Whoever corrects a lesion leaves some of it in its place, or draws it there anew. Nothing is left of one that he has deleted. */
export function isSameLesion(drawing: LesionDrawing, saved: LesionDrawing, stack: Stack): boolean {
  if (drawing === saved) return true
  if (isEmpty(drawing)) return false
  if ([...drawing.regions].some(([uid, region]) => saved.regions.get(uid) === region)) return true
  const [now, before] = [partsOf(drawing, stack), partsOf(saved, stack)]
  // Two marked slices alone are no place.
  return now.length === 0 || before.length === 0 || reaches(now, before) || reaches(before, now)
}
