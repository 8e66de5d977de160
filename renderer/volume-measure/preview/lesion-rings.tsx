import type { Ring } from '../../../workers/lesions/body/rings.ts'
import type { Spacing } from '../../../workers/lesions/body/diameters.ts'
import { minus, type Vector3 } from '#shared/geometry/vectors.ts'
import { seenAt, type Projection } from './projection.ts'
import type { Scene } from './surface-painter.ts'
import styles from './lesion-preview.module.css'

type LesionRingsProps = { readonly rings: readonly Ring[]; readonly spacing: Spacing; readonly scene: Scene; readonly projection: Projection }

/** Shows the outlines of a lesion above each other. It replaces the surfaces if there is no WebGL or the user prefers it. */
export function LesionRings({ rings, spacing, scene: { middle, reach, plane }, projection }: LesionRingsProps) {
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
      {rings.map(({ slice, isFilledIn, line }, index) => (
        <path
          key={index}
          d={pathOf(line.map(([x, y]) => [x * spacing.column, y * spacing.row, (slice + 0.5) * spacing.slice]))}
          fill="none"
          {...(isFilledIn
            ? { stroke: '#f87171', strokeWidth: 0.9, strokeDasharray: '3 2', opacity: 0.75 }
            : { stroke: '#ef4444', strokeWidth: 1.4 })}
        />
      ))}
    </svg>
  )
}
