/**
 * Drawings that are saved with the picture. Their colours and widths are attributes of the elements, for a saved
 * picture has no style sheet.
 */
import { TOWARDS } from '#shared/geometry/body-planes.ts'
import type { Box } from '#shared/geometry/box.ts'
import { dot } from '#shared/geometry/vectors.ts'
import { rightOf } from '#shared/geometry/view-camera.ts'
import type { Point } from '#shared/geometry/view-place.ts'
import { useEffect, type CSSProperties } from 'react'
import { useStore } from 'zustand'
import { linesOf, sizeOfLines } from '../../imaging/index.ts'
import { styleOfDrawing, useMeasurementLabelsVisible } from '../../tools/index.ts'
import { namePlaceIn, SCREEN_ONLY } from '../../volume-window/index.ts'
import { arrows, type Arrow } from '../engine/arrows.ts'
import { showFrom } from '../scene/actions.ts'
import { ANATOMICAL_PRESETS } from '../scene/eye.ts'
import { arrowDraft, heldArrow } from './arrow-mouse.ts'
import { followHiddenArrows, hiddenArrows } from './hidden-arrows.ts'
import styles from './volume3d-overlay.module.css'
import { useShownScene, type ShownScene } from './use-shown-scene.ts'
import { GAP, placesOfWords } from './words-places.ts'

const FONT = 'system-ui, sans-serif'

export function Drawings() {
  const scene = useShownScene()
  const { tip, tail } = useStore(arrowDraft)
  return (
    <svg className={`svg-layer ${styles.layer}`}>
      {scene && <Sides scene={scene} />}
      {scene && <Arrows scene={scene} />}
      {scene && tip && tail && (
        <g {...{ [SCREEN_ONLY]: true }}>
          <ArrowLine tip={scene.place(tip)} tail={scene.place(tail)} colour="#fff" width={2} headLength={12} />
        </g>
      )}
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

/**
 * An arrow that points at something behind other tissue, or at something that was cut away. Drawn like the others, it would seem to point at
 * what one sees there. Nobody can turn a saved picture to see that it does not, so it is left out of that.
 */
const FAINT = 0.35

/** Words are broken into lines as wide as the room beside their arrow, but no narrower than this. */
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

function Arrows({ scene }: { readonly scene: ShownScene }) {
  const { size } = scene
  const shown = useStore(arrows)
  const hidden = useStore(hiddenArrows)
  const held = useStore(heldArrow, ({ id }) => id)
  const areTextsShown = useMeasurementLabelsVisible()
  useEffect(followHiddenArrows, [])
  const isFaint = ({ id }: Arrow) => hidden.includes(id) && id !== held
  // Words that are well seen have the first choice of a place.
  const inOrder = shown.toSorted((a, b) => Number(isFaint(a)) - Number(isFaint(b)))
  const drawn = inOrder.map((arrow) => layOut(arrow, scene))
  const places = placesOfWords(drawn, size, [cornerIn(scene), sidesIn(scene)])
  return inOrder.map((arrow, index) => (
    <ArrowWithText key={arrow.id} arrow={arrow} {...drawn[index]!} place={places[index]!} areTextsShown={areTextsShown} isFaint={isFaint(arrow)} />
  ))
}

/** An arrow as it is seen on screen, with its words broken into lines. */
function layOut({ text, textAt, annotation, ...ends }: Arrow, { place, size }: ShownScene) {
  const style = styleOfDrawing(annotation)
  const [tip, tail] = [place(ends.tip), place(ends.tail)]
  const beside = tail[0] >= tip[0] ? size.width - tail[0] : tail[0]
  const lines = linesOf(text, style.fontSize, Math.max(NARROWEST, (textAt ? size.width : beside) - 2 * GAP))
  return { style, tip, tail, lines, ...sizeOfLines(lines, style.fontSize), ...(textAt && { movedTo: place(textAt) }) }
}

type ArrowWithTextProps = Omit<ReturnType<typeof layOut>, 'width' | 'height'> & {
  readonly arrow: Arrow
  /** Where the words stand. */
  readonly place: Box
  readonly areTextsShown: boolean
  readonly isFaint: boolean
}

function ArrowWithText({ arrow: { id, text, isSelected }, style, tip, tail, lines, movedTo, place: { x, y, width, height }, areTextsShown, isFaint }: ArrowWithTextProps) {
  const { color, selected, lineWidth, headLength, fontSize } = style
  const lineHeight = height / lines.length
  const anchor = x > tail[0] ? 'start' : x + width < tail[0] ? 'end' : 'middle'
  return (
    // The style sheet gives a selected arrow its other colour, which a saved picture therefore does not have.
    <g color={color} className={isSelected ? styles.selected : undefined} style={{ '--selected': selected } as CSSProperties} opacity={isFaint ? FAINT : 1} {...(isFaint && { [SCREEN_ONLY]: true })}>
      {movedTo && text && areTextsShown && (
        <line x1={tail[0]} y1={tail[1]} x2={x + width / 2} y2={y + height / 2} stroke="currentColor" strokeOpacity={0.6} strokeDasharray="2 3" />
      )}
      <ArrowLine tip={tip} tail={tail} colour="currentColor" width={lineWidth} headLength={headLength} />
      {isSelected && (
        <g {...{ [SCREEN_ONLY]: true }}>
          {[tip, tail].map(([cx, cy], end) => <circle key={end} cx={cx} cy={cy} r={5} fill="none" stroke="currentColor" strokeWidth={1.5} />)}
        </g>
      )}
      {areTextsShown && (
        <text
          data-words={id} className={styles.words}
          fill="currentColor" fontFamily={FONT} fontSize={fontSize} textAnchor={anchor}
          stroke="#000" strokeOpacity={0.8} strokeWidth={3} strokeLinejoin="round" paintOrder="stroke"
        >
          {lines.map((line, at) => <tspan key={at} x={x + width * ANCHORED[anchor]} y={y + (at + 0.5) * lineHeight} dominantBaseline="central">{line}</tspan>)}
        </text>
      )}
    </g>
  )
}
