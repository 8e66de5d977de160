import { minus, type Vector3 } from '#shared/geometry/vectors.ts'
import { seenAt, type Projection } from './projection.ts'
import type { Scene } from './surface-painter.ts'
import type { SeenRing } from './use-lesion-shapes.ts'
import styles from './lesion-preview.module.css'

type LesionRingsProps = {
  readonly rings: readonly SeenRing[]
  readonly scene: Pick<Scene, 'middle' | 'plane'>
  /** The distance from the middle to the edge of the picture, in mm. */
  readonly reach: number
  readonly projection: Projection
}

/** Shows the outlines of lesions above each other. It replaces the surfaces if there is no WebGL or the user prefers it. */
export function LesionRings({ rings, scene: { middle, plane }, reach, projection }: LesionRingsProps) {
  const pathOf = (points: readonly Vector3[]) => {
    const places = points.map((point) => {
      const [x, y] = seenAt(projection, minus(point, middle))
      return `${(100 * (1 + x / reach)).toFixed(1)} ${(100 * (1 - y / reach)).toFixed(1)}`
    })
    return `M${places.join('L')}Z`
  }
  return (
    <svg viewBox="0 0 200 200" aria-hidden className={styles.flat}>
      {plane && <path d={pathOf(plane)} fill="rgba(148,163,184,0.18)" stroke="rgba(148,163,184,0.45)" strokeWidth={0.6} />}
      {rings.map(({ line, isFilledIn, color }, index) => (
        <path
          key={index}
          d={pathOf(line)}
          fill="none"
          {...(isFilledIn
            ? { stroke: color ?? '#f87171', strokeWidth: 0.9, strokeDasharray: '3 2', opacity: 0.75 }
            : { stroke: color ?? '#ef4444', strokeWidth: 1.4 })}
        />
      ))}
    </svg>
  )
}
