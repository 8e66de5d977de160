import { useMemo } from 'react'
import { minus, type Vector3 } from '#shared/geometry/vectors.ts'
import { seenAt, type Projection } from './projection.ts'
import { radiusOf } from './space.ts'
import type { Scene } from './surface-painter.ts'
import type { SeenRing } from './use-lesion-shapes.ts'
import styles from './lesion-preview.module.css'

/** The distance from the middle of the picture to the farthest outline. The rest is for the width of the lines. */
const RADIUS = 98

type LesionRingsProps = {
  readonly rings: readonly SeenRing[]
  readonly scene: Pick<Scene, 'middle' | 'plane'>
  readonly projection: Projection
}

/** Shows the outlines of lesions above each other. It replaces the surfaces if there is no WebGL or the user prefers it. */
export function LesionRings({ rings, scene: { middle, plane }, projection }: LesionRingsProps) {
  // Whichever way they are turned, all outlines stay in the picture.
  const scale = useMemo(() => RADIUS / radiusOf(rings.map(({ line }) => line), middle), [rings, middle])
  const pathOf = (points: readonly Vector3[]) => {
    const places = points.map((point) => {
      const [x, y] = seenAt(projection, minus(point, middle))
      return `${(100 + x * scale).toFixed(1)} ${(100 - y * scale).toFixed(1)}`
    })
    return `M${places.join('L')}Z`
  }
  return (
    <svg viewBox="0 0 200 200" aria-hidden className={styles.flat}>
      {plane && rings.length > 0 && <path d={pathOf(plane)} fill="rgba(148,163,184,0.18)" stroke="rgba(148,163,184,0.45)" strokeWidth={0.6} />}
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
