import { useTranslation } from 'react-i18next'
import type { Plane } from '../../imaging/index.ts'
import { radio, radioGroup, Spinner, tooltip } from '../../ui/index.ts'
import { PLANES } from '../state/cell-plane.ts'
import styles from './plane-control.module.css'

type PlaneOrientationControlProps = {
  readonly selected: Plane
  /** The plane in which the series was acquired. */
  readonly nativePlane: Plane
  readonly loading: boolean
  readonly disabled?: boolean
  readonly onSelect: (plane: Plane) => void
}

export function PlaneOrientationControl({ selected, nativePlane, loading, disabled, onSelect }: PlaneOrientationControlProps) {
  const { t } = useTranslation('viewer')
  return (
    <div {...radioGroup(t('viewport.planeGroup'))} aria-busy={loading} className={styles.group}>
      {PLANES.map((plane) => {
        const name = t(`mpr.planes.${plane}`)
        const label = t(plane === nativePlane ? 'viewport.planeNative' : 'viewport.planeReformat', { plane: name })
        const chosen = plane === selected
        return (
          <button
            key={plane}
            {...radio(chosen)}
            aria-label={label}
            // A button with `disabled` would lose the focus.
            aria-disabled={loading || undefined}
            {...tooltip(label)}
            disabled={disabled}
            className={styles.plane}
            onClick={() => !loading && onSelect(plane)}
          >
            {chosen && loading ? <Spinner label={label} /> : <PlaneOrientationIcon plane={plane} />}
          </button>
        )
      })}
    </div>
  )
}

const PLANE_FACE: Record<Plane, CubeFace> = { axial: 'top', sagittal: 'right', coronal: 'left' }
const PLANE_FACE_COLOR: Record<Plane, string> = { axial: '#e0786e', sagittal: '#e6c35c', coronal: '#74b98a' }

function PlaneOrientationIcon({ plane }: { readonly plane: Plane }) {
  return <CubeGlyph face={PLANE_FACE[plane]} accent={PLANE_FACE_COLOR[plane]} />
}

type CubeFace = keyof typeof CUBE_FACES
const CUBE_FACES = {
  top: 'M8 1.5 14 4.75 8 8 2 4.75Z',
  left: 'M2 4.75 8 8v6.5l-6-3.25Z',
  right: 'M14 4.75 8 8v6.5l6-3.25Z',
}

function CubeGlyph({ face, accent }: { readonly face: CubeFace; readonly accent: string }) {
  return (
    <svg aria-hidden viewBox="0 0 16 16" width="16" height="16" stroke="#aeb6bd" strokeWidth="0.8" strokeLinejoin="round">
      {Object.entries(CUBE_FACES).map(([name, path]) => (
        <path key={name} d={path} fill={name === face ? accent : 'rgb(255 255 255 / 10%)'} />
      ))}
    </svg>
  )
}
