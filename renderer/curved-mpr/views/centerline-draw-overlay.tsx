import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { along, minus } from '#shared/geometry/vectors.ts'
import { placeIn } from '../../volume-window/index.ts'
import { pictures, type ReferencePicture } from '../engine/reference-cameras.ts'
import { isFar, placeOf, pointAt } from '../line/flat-view.ts'
import { curve, deletePoint, endMove, movePoint } from '../state/centerline.ts'
import type { DrawPlane } from '../state/view-settings.ts'
import { followDrag } from './drag.ts'
import styles from './curved-mpr-overlay.module.css'

const POINT_RADIUS = 7

/** The centre line over the view on which it is drawn, with points that can be dragged and deleted. */
export function CenterlineDrawOverlay({ plane, picture }: { readonly plane: DrawPlane; readonly picture: ReferencePicture }) {
  const line = useStore(curve, (state) => state.line)
  const places = line.map((point) => placeOf(picture, point))
  return (
    <>
      {places.length > 1 && <polyline points={places.join(' ')} fill="none" stroke="rgb(255, 200, 80)" strokeWidth={2} />}
      {places.map(([x, y], index) => (
        <circle
          key={index} data-point={index} cx={x} cy={y} r={POINT_RADIUS}
          fill="rgb(255, 120, 40)" stroke="rgb(255, 220, 160)" strokeWidth={1.5} className={styles.point}
          opacity={isFar(picture, line[index]!) ? 0.5 : undefined}
          onPointerDown={(event) => {
            if (event.button !== 0) return
            const layer = event.currentTarget.ownerSVGElement!
            // The point moves as far as the hand and stays as far in front of the slice as it lies. Put onto the slice, it would lose its course in the other view.
            const held = minus(line[index]!, pointAt(picture, placeIn(layer, event)))
            let isCarried = false
            const move = (moved: PointerEvent) => {
              // Whoever turns the wheel during the drag brings the point onto the slice that he then sees.
              const seen = pictures.getState()[plane] ?? picture
              isCarried ||= seen.sliceIndex !== picture.sliceIndex
              const onSlice = pointAt(seen, placeIn(layer, moved))
              movePoint(index, isCarried ? onSlice : along(onSlice, [1, held]))
            }
            followDrag(event, move, endMove)
          }}
          onDoubleClick={() => deletePoint(index)}
        />
      ))}
    </>
  )
}

export function DrawHint({ plane }: { readonly plane: DrawPlane }) {
  const { t } = useTranslation('viewer')
  const hasPoints = useStore(curve, ({ line }) => line.length > 0)
  return (
    <div className={styles.drawHint}>
      <p>{t(plane === 'coronal' ? 'curvedMpr.drawHintCoronal' : 'curvedMpr.drawHintSagittal')}</p>
      {hasPoints && <p>{t('curvedMpr.drawEditHint')}</p>}
    </div>
  )
}
