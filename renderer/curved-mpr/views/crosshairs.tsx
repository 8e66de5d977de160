import type { PointerEvent } from 'react'
import { cross, dot } from '#shared/geometry/vectors.ts'
import { rightOf } from '#shared/geometry/view-camera.ts'
import type { Point } from '#shared/geometry/view-place.ts'
import { placeIn } from '../../volume-window/index.ts'
import { otherThan, turnOtherPlane, type ReferencePicture } from '../engine/reference-cameras.ts'
import { placeOf } from '../line/flat-view.ts'
import type { DrawPlane } from '../state/modes.ts'
import { followDrag } from './drag.ts'
import styles from './overlay.module.css'

/** Of the line that stands for a plane. */
const COLOURS: Readonly<Record<DrawPlane, string>> = { coronal: 'rgb(255, 120, 180)', sagittal: 'rgb(255, 210, 60)' }
/** Of the view's shorter side, from the centre to each handle. */
const HANDLE_DISTANCE = 0.32

type CrosshairsProps = { readonly plane: DrawPlane; readonly picture: ReferencePicture }

/** Where the other plane cuts through this one. Its handles turn that plane. */
export function Crosshairs({ plane, picture }: CrosshairsProps) {
  const { camera, size: { width, height }, other, crossing } = picture
  const [x, y] = placeOf(picture, crossing)
  const way = cross(camera.normal, other.normal)
  const at = (distance: number): Point => [x + distance * dot(way, rightOf(camera)), y - distance * dot(way, camera.up)]
  const beyond = Math.hypot(x, y) + width + height
  const [from, to] = [at(-beyond), at(beyond)]
  const away = Math.min(width, height) * HANDLE_DISTANCE

  const turn = (event: PointerEvent<SVGCircleElement>) => {
    if (event.button !== 0) return
    const layer = event.currentTarget.ownerSVGElement!
    const angleAt = (place: Point) => Math.atan2(place[1] - y, place[0] - x)
    let last = angleAt(placeIn(layer, event))
    followDrag(event, (moved) => {
      const angle = angleAt(placeIn(layer, moved))
      turnOtherPlane(plane, last - angle)
      last = angle
    })
  }
  return (
    <g stroke={COLOURS[otherThan(plane)]}>
      <line x1={from[0]} y1={from[1]} x2={to[0]} y2={to[1]} />
      {[-away, away].map((distance) => {
        const [cx, cy] = at(distance)
        return <circle key={Math.sign(distance)} cx={cx} cy={cy} r={5} fill="rgb(0 0 0 / 40%)" strokeWidth={2} className={styles.handle} onPointerDown={turn} />
      })}
      <circle cx={x} cy={y} r={3} fill="rgba(255, 255, 255, 0.9)" stroke="none" />
    </g>
  )
}
