/**
 * Drawings that are saved with the picture. Their colours and widths are attributes of the elements, for a saved
 * picture has no style sheet.
 */
import { TOWARDS } from '#shared/geometry/body-planes.ts'
import { dot } from '#shared/geometry/vectors.ts'
import { rightOf } from '#shared/geometry/view-camera.ts'
import type { Point } from '#shared/geometry/view-place.ts'
import { useStore } from 'zustand'
import { linesOf, placeNear, sizeOfLines, type Box } from '../../imaging/index.ts'
import { styleOfDrawing, useMeasurementLabelsVisible } from '../../tools/index.ts'
import { namePlaceIn } from '../../volume-window/index.ts'
import { arrows, type Arrow } from '../engine/arrows.ts'
import { showFrom } from '../scene/actions.ts'
import { ANATOMICAL_PRESETS } from '../scene/eye.ts'
import { arrowDraft } from './arrow-mouse.ts'
import styles from './volume3d-overlay.module.css'
import { useShownScene, type ShownScene } from './use-shown-scene.ts'

const FONT = 'system-ui, sans-serif'

export function Drawings() {
  const scene = useShownScene()
  const shown = useStore(arrows)
  const { tip, tail } = useStore(arrowDraft)
  return (
    <svg className={`svg-layer ${styles.layer}`}>
      {scene && <Sides scene={scene} />}
      {scene && shown.map((arrow) => <ArrowWithText key={arrow.id} arrow={arrow} scene={scene} />)}
      {scene && tip && tail && <ArrowLine tip={scene.place(tip)} tail={scene.place(tail)} colour="#fff" width={2} headLength={12} />}
    </svg>
  )
}

const REACH = 30
const MARGIN = 46

/** Shows how the patient lies. Pressing a letter shows the volume from that side. */
function Sides({ scene: { eye, size } }: { readonly scene: ShownScene }) {
  const right = rightOf(eye)
  const sides = ANATOMICAL_PRESETS.map((side) => {
    const way = TOWARDS[side]
    const depth = dot(way, eye.normal)
    return { side, x: dot(way, right) * REACH, y: -dot(way, eye.up) * REACH, depth, clarity: 0.55 + 0.45 * Math.max(-0.6, depth) }
  }).toSorted((a, b) => a.depth - b.depth)
  return (
    <g transform={`translate(${size.width - MARGIN} ${MARGIN})`}>
      {sides.map(({ side, x, y, depth, clarity }) => (
        <g key={side} data-handle className={styles.side} onClick={() => showFrom(side)}>
          <line x2={x} y2={y} stroke="#8fa3b3" strokeOpacity={clarity} strokeWidth={1.5} />
          <circle cx={x} cy={y} r={9} fill={depth > -0.3 ? '#3b4a56' : '#20282e'} />
          <text x={x} y={y} fill="#fff" fillOpacity={0.4 + 0.6 * clarity} fontFamily={FONT} fontSize={11} fontWeight={600} textAnchor="middle" dominantBaseline="central">
            {side}
          </text>
        </g>
      ))}
    </g>
  )
}

type ArrowLineProps = { readonly tip: Point; readonly tail: Point; readonly colour: string; readonly width: number; readonly headLength: number }

function ArrowLine({ tip: [x, y], tail: [fromX, fromY], colour, width, headLength }: ArrowLineProps) {
  const length = Math.max(1, Math.hypot(x - fromX, y - fromY))
  const [wayX, wayY] = [(x - fromX) / length, (y - fromY) / length]
  const head = Math.min(headLength, length)
  const [neckX, neckY] = [x - wayX * head, y - wayY * head]
  const side = head * 0.38
  const points = `${x},${y} ${neckX - wayY * side},${neckY + wayX * side} ${neckX + wayY * side},${neckY - wayX * side}`
  return (
    <g strokeLinejoin="round" strokeLinecap="round">
      <line x1={fromX} y1={fromY} x2={neckX} y2={neckY} stroke="#000" strokeOpacity={0.55} strokeWidth={width + 2.5} />
      <polygon points={points} fill="#000" stroke="#000" strokeOpacity={0.55} strokeWidth={2.5} />
      <line x1={fromX} y1={fromY} x2={neckX} y2={neckY} stroke={colour} strokeWidth={width} />
      <polygon points={points} fill={colour} />
    </g>
  )
}

/** The distance between the tail of an arrow and its text. */
const GAP = 12

/** A text that has less room than this beside its arrow covers some of it. */
const NARROWEST = 120

/** The share of a text that lies left of the place it is fixed at. */
const ANCHORED = { start: 0, middle: 0.5, end: 1 } as const

/** The upper left corner, where the view's name stands. It is larger in a saved picture. On screen, a cutting tool writes beside it. */
function cornerIn({ size, tool }: ShownScene): Box {
  const { left, top, fontSize } = namePlaceIn(size)
  return { x: 0, y: 0, width: tool === 'scalpel' || tool === 'scissors' ? 290 : Math.max(48, left + 2 * fontSize), height: Math.max(32, top + 1.25 * fontSize) }
}

/** Where the letters of the sides turn. */
const sidesIn = ({ size: { width } }: ShownScene): Box =>
  ({ x: width - MARGIN - REACH - GAP, y: MARGIN - REACH - GAP, width: 2 * (REACH + GAP), height: 2 * (REACH + GAP) })

/** The text of an arrow that is out of sight stays with it. */
const isInPicture = ([x, y]: Point, { width, height }: ShownScene['size']) => x >= 0 && y >= 0 && x <= width && y <= height

function ArrowWithText({ arrow, scene }: { readonly arrow: Arrow; readonly scene: ShownScene }) {
  const { place, size } = scene
  const areTextsShown = useMeasurementLabelsVisible()
  const { color, selected, lineWidth, headLength, fontSize } = styleOfDrawing(arrow.annotation)
  const colour = arrow.isSelected ? selected : color
  const [tip, tail] = [place(arrow.tip), place(arrow.tail)]
  const isRightwards = tail[0] >= tip[0]
  const [x, y] = arrow.textAt ? place(arrow.textAt) : [tail[0] + (isRightwards ? GAP : -GAP), tail[1]]
  const anchor = arrow.textAt ? 'middle' : isRightwards ? 'start' : 'end'
  const lines = linesOf(arrow.text, fontSize, Math.max(NARROWEST, { start: size.width - x, middle: size.width - GAP, end: x }[anchor] - GAP))
  const { width, height } = sizeOfLines(lines, fontSize)
  const lineHeight = height / lines.length
  const wanted = { x: x - width * ANCHORED[anchor], y: y - height / 2, width, height }
  const room = { x: GAP, y: GAP, width: size.width - 2 * GAP, height: size.height - 2 * GAP }
  const { x: left, y: top } = (isInPicture([x, y], size) && placeNear(wanted, room, [cornerIn(scene), sidesIn(scene)])) || wanted
  return (
    <g>
      {arrow.textAt && arrow.text && areTextsShown && (
        <line x1={tail[0]} y1={tail[1]} x2={x} y2={y} stroke={colour} strokeOpacity={0.6} strokeDasharray="2 3" />
      )}
      <ArrowLine tip={tip} tail={tail} colour={colour} width={lineWidth} headLength={headLength} />
      {arrow.isSelected && [tip, tail].map(([cx, cy], end) => <circle key={end} cx={cx} cy={cy} r={5} fill="none" stroke={colour} strokeWidth={1.5} />)}
      {areTextsShown && (
        <text
          data-words={arrow.id} className={styles.words}
          fill={colour} fontFamily={FONT} fontSize={fontSize} textAnchor={anchor}
          stroke="#000" strokeOpacity={0.8} strokeWidth={3} strokeLinejoin="round" paintOrder="stroke"
        >
          {lines.map((line, at) => <tspan key={at} x={left + width * ANCHORED[anchor]} y={top + (at + 0.5) * lineHeight} dominantBaseline="central">{line}</tspan>)}
        </text>
      )}
    </g>
  )
}
