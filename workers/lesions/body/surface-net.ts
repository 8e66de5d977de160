/**
 * Builds a surface by the method of surface nets: each cell through which the surface passes gets one point, and points
 * of neighbouring cells are joined.
 */
type Triple = readonly [number, number, number]

export type Field = { readonly values: Float32Array; readonly size: Triple }

/**
 * The surface encloses all values below `level`. Its points are given in steps of the field, and its triangles run
 * anticlockwise as seen from outside.
 */
export function netOf({ values, size: [width, height, depth] }: Field, level: number): { points: Float32Array<ArrayBuffer>; triangles: Uint32Array<ArrayBuffer> } {
  const steps: Triple = [1, width, width * height]
  const corners = Array.from({ length: 8 }, (_, corner) => (corner & 1) * steps[0] + ((corner >> 1) & 1) * steps[1] + (corner >> 2) * steps[2])
  const knots = new Int32Array(values.length)
  const points: number[] = []
  const triangles: number[] = []

  const knotIn = (at: number, cell: Triple) => {
    const sum = [0, 0, 0]
    let count = 0
    for (let axis = 0; axis < 3; axis++) {
      for (let corner = 0; corner < 8; corner++) {
        if ((corner >> axis) & 1) continue
        const from = values[at + corners[corner]!]! - level
        const to = values[at + corners[corner]! + steps[axis]!]! - level
        if (from < 0 === to < 0) continue
        count += 1
        for (let each = 0; each < 3; each++) sum[each]! += each === axis ? from / (from - to) : (corner >> each) & 1
      }
    }
    for (let axis = 0; axis < 3; axis++) points.push(cell[axis]! + sum[axis]! / count)
    return points.length / 3 - 1
  }

  for (let z = 0; z < depth - 1; z++) {
    for (let y = 0; y < height - 1; y++) {
      for (let x = 0, at = z * steps[2] + y * width; x < width - 1; x++, at++) {
        const isInside = values[at]! < level
        let isPassed = false
        for (let corner = 1; corner < 8 && !isPassed; corner++) isPassed = values[at + corners[corner]!]! < level !== isInside
        if (!isPassed) continue
        knots[at] = knotIn(at, [x, y, z])
        // Four cells share each edge between two values. The last of them joins their points, so that each square is made once.
        for (let axis = 0; axis < 3; axis++) {
          if (values[at + steps[axis]!]! < level === isInside) continue
          const [one, other] = [steps[(axis + 1) % 3]!, steps[(axis + 2) % 3]!]
          const [a, b, c, d] = [knots[at]!, knots[at - one]!, knots[at - one - other]!, knots[at - other]!]
          if (isInside) triangles.push(a, b, c, a, c, d)
          else triangles.push(a, c, b, a, d, c)
        }
      }
    }
  }
  return { points: Float32Array.from(points), triangles: Uint32Array.from(triangles) }
}
