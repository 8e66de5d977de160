import type { PointerEvent } from 'react'
import { crosshairLine } from '#shared/geometry/crosshair-line.ts'
import { turnInView } from '#shared/geometry/view-place.ts'
import { placeIn } from '../../volume-window/index.ts'
import { otherThan, turnOtherPlane, type ReferencePicture } from '../engine/reference-cameras.ts'
import { placeOf } from '../line/flat-view.ts'
import type { DrawPlane } from '../state/view-settings.ts'
import { followDrag } from './drag.ts'
import styles from './curved-mpr-overlay.module.css'

/** The colour of the line along which each plane cuts the other one. */
const COLOURS: Readonly<Record<DrawPlane, string>> = { coronal: 'rgb(255, 120, 180)', sagittal: 'rgb(255, 210, 60)' }

type CrosshairsProps = { readonly plane: DrawPlane; readonly picture: ReferencePicture }

/** Shows where the other plane cuts this view. Its handles turn the other plane. */
export function Crosshairs({ plane, picture }: CrosshairsProps) {
  const { camera, size, other, crossing } = picture
  const centre = placeOf(picture, crossing)
  const { ends, handles } = crosshairLine(camera, other.normal, centre, size)

  const turn = (event: PointerEvent<SVGCircleElement>) => {
    if (event.button !== 0) return
    const layer = event.currentTarget.ownerSVGElement!
    let last = placeIn(layer, event)
    followDrag(event, (moved) => {
      const place = placeIn(layer, moved)
      turnOtherPlane(plane, turnInView(centre, last, place))
      last = place
    })
  }
  return (
    <g stroke={COLOURS[otherThan(plane)]}>
      {ends && <path d={`M${ends.join('L')}`} />}
      {handles.map(([cx, cy], index) => (
        <circle key={index} cx={cx} cy={cy} r={5} fill="rgb(0 0 0 / 40%)" strokeWidth={2} className={styles.handle} onPointerDown={turn} />
      ))}
      <circle cx={centre[0]} cy={centre[1]} r={3} fill="rgba(255, 255, 255, 0.9)" stroke="none" />
    </g>
  )
}
