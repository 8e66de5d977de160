/** Frames and handles of the cutting tools. They lie over the picture and are not saved with it. */
import { useRef, type PointerEvent } from 'react'
import { useStore } from 'zustand'
import { along, cross, lengthOf, unit, type Vector3 } from '#shared/geometry/vectors.ts'
import { pointAtShares, reachOf } from '#shared/geometry/volume-grid.ts'
import type { Point } from '#shared/geometry/view-place.ts'
import { canFollow, edgesOf, faceMiddle, FACES, shareAlong, withFaceAt, withinReach, type Face } from '../scene/crop.ts'
import { beginCut } from '../scene/cut-steps.ts'
import { changeScene, cutPlaneOf } from '../scene/volume-scene.ts'
import { lasso } from './lasso.ts'
import { noteMoving, noteRest } from './mouse.ts'
import styles from './volume3d-overlay.module.css'
import { useShownScene, type ShownScene } from './use-shown-scene.ts'

const pointsText = (points: readonly Point[]) => points.map((point) => point.join()).join(' ')

export function CutTools() {
  const scene = useShownScene()
  if (!scene) return null
  return (
    <svg className={styles.layer}>
      {scene.isCropOn && <CropBoxFrame scene={scene} />}
      {scene.tool === 'scalpel' && <PlaneFrame scene={scene} />}
      {scene.tool === 'scissors' && <Lasso />}
    </svg>
  )
}

const PLANE_PAINT = {
  preview: { stroke: 'rgba(251, 191, 36, 0.95)', fill: 'rgba(251, 191, 36, 0.14)', dash: '10 6' },
  cut: { stroke: 'rgba(56, 189, 248, 0.95)', fill: 'rgba(56, 189, 248, 0.2)', dash: '6 4' },
} as const

/** Two directions within the plane, at right angles to each other. */
function planeBasis(normal: Vector3): readonly [Vector3, Vector3] {
  const across = cross(normal, [0, 1, 0])
  // If the plane faces the front or the back of the patient, this cross product is 0, and another axis must do.
  const first = unit(lengthOf(across) < 1e-4 ? cross(normal, [1, 0, 0]) : across)
  return [first, cross(normal, first)]
}

/** How far the frame of the cutting plane and its arrow reach from the middle, as shares of the volume's diagonal. */
const PLANE_REACH = 0.55
const ARROW_REACH = 0.18

function PlaneFrame({ scene }: { readonly scene: ShownScene }) {
  const { grid, cutPlane, place } = scene
  const { origin, normal } = cutPlaneOf(scene)
  const diagonal = Math.hypot(...grid.direction.map((side) => reachOf(grid, side)))
  const [u, v] = planeBasis(normal)
  const half = diagonal * PLANE_REACH
  const corners = ([[-1, -1], [1, -1], [1, 1], [-1, 1]] as const).map(([a, b]) => place(along(origin, [a * half, u], [b * half, v])))
  const [x, y] = place(origin)
  const [toX, toY] = place(along(origin, [diagonal * ARROW_REACH, normal]))
  const { stroke, fill, dash } = PLANE_PAINT[cutPlane.isCutting ? 'cut' : 'preview']
  return (
    <g>
      <defs>
        <marker id="cut-arrow" markerWidth={8} markerHeight={8} refX={6} refY={4} orient="auto" markerUnits="userSpaceOnUse">
          <path d="M0,0 L8,4 L0,8 Z" fill={stroke} />
        </marker>
      </defs>
      <polygon
        className={cutPlane.isCutting ? undefined : styles.preview}
        points={pointsText(corners)} fill={fill} stroke={stroke} strokeWidth={2} strokeDasharray={dash}
      />
      <line x1={x} y1={y} x2={toX} y2={toY} stroke={stroke} strokeWidth={2.5} opacity={0.9} markerEnd="url(#cut-arrow)" />
      <circle cx={x} cy={y} r={9} fill="rgba(0, 0, 0, 0.45)" stroke={stroke} strokeWidth={2} />
      <circle cx={x} cy={y} r={3} fill={stroke} />
    </g>
  )
}

function Lasso() {
  const points = useStore(lasso)
  if (points.length < 2) return null
  const [first, last] = [points[0]!, points.at(-1)!]
  return (
    <g strokeLinejoin="round" strokeLinecap="round">
      <polyline points={pointsText(points)} fill="rgba(251, 113, 133, 0.18)" stroke="rgba(251, 113, 133, 0.95)" strokeWidth={2} />
      {points.length > 2 && (
        <line x1={last[0]} y1={last[1]} x2={first[0]} y2={first[1]} stroke="rgba(251, 113, 133, 0.55)" strokeWidth={1.5} strokeDasharray="5 4" />
      )}
    </g>
  )
}

function CropBoxFrame({ scene }: { readonly scene: ShownScene }) {
  const { grid, cropBox, place, tool } = scene
  const placed = (share: Vector3) => place(pointAtShares(grid, share))
  return (
    <g>
      {edgesOf(cropBox).map(([from, to], index) => {
        const [[x1, y1], [x2, y2]] = [placed(from), placed(to)]
        return <line key={index} x1={x1} y1={y1} x2={x2} y2={y2} stroke="#6cb0cf" strokeOpacity={0.8} strokeWidth={1.25} />
      })}
      {tool !== 'scissors' && FACES.map((face) => <Handle key={`${face.axis}${face.end}`} face={face} placed={placed} scene={scene} />)}
    </g>
  )
}

type HandleProps = { readonly face: Face; readonly placed: (share: Vector3) => Point; readonly scene: ShownScene }

function Handle({ face, placed, scene: { cropBox, size } }: HandleProps) {
  const [cx, cy] = withinReach(placed(faceMiddle(cropBox, face)), size)
  const side = (share: number) => placed(faceMiddle(cropBox, face).map((part, axis) => (axis === face.axis ? share : part)) as unknown as Vector3)
  /**
   * The whole drag is measured from its start. A hand that has gone past the end of the volume must come back before
   * the face moves again.
   */
  const start = useRef({ x: 0, y: 0, share: 0, finish() {} })
  const drag = ({ buttons, clientX, clientY }: PointerEvent) => {
    if (buttons !== 1) return
    const { x, y, share: before } = start.current
    const moved = shareAlong(side(0), side(1), [clientX - x, clientY - y])
    changeScene((scene) => ({ cropBox: withFaceAt(scene.cropBox, face, before + moved) }))
  }
  return (
    <circle
      data-handle className={styles.handle} cx={cx} cy={cy} r={7}
      // Seen from the front, the handles of the front and the back would lie on top of each other and could not be moved.
      visibility={canFollow(side(0), side(1)) ? undefined : 'hidden'}
      onPointerDown={({ currentTarget, pointerId, button, clientX, clientY }) => {
        if (button !== 0) return
        start.current = { x: clientX, y: clientY, share: cropBox[face.end][face.axis], finish: beginCut() }
        currentTarget.setPointerCapture(pointerId)
        noteMoving()
      }}
      onPointerMove={drag}
      onLostPointerCapture={() => {
        noteRest()
        start.current.finish()
      }}
    />
  )
}
