import { formatNumber, inCm3 } from '../../../ui/index.ts'
import { AxialSlice, borderPath, BRAIN, LESION_CENTRE, lesionEllipsePath } from './axial-slice.tsx'
import { Brush } from './brush.tsx'
import { Drawing } from './drawing.tsx'
import styles from './drawings.module.css'
import { appears, Moving, passes, type Place } from './moving.tsx'
import { Pointer } from './pointer.tsx'
import { lesionOf, SliceStack } from './slice-stack.tsx'

function SeedTargetCursor() {
  const ticks = 'M0 -17V-7M0 17V7M-17 0H-7M17 0H7'
  return (
    <g className={styles.target}>
      <path d={ticks} className={styles.halo} />
      <circle r={11} className={styles.halo} />
      <circle r={11} className={styles.red} />
      <path d={ticks} className={styles.white} />
      <circle r={2.5} className={styles.centre} />
    </g>
  )
}

/** Pixels with the same brightness as the one under the seed. */
const SPECKLES: readonly Place[] = [[88, 91], [68, 101], [88, 111], [58, 121], [98, 81], [68, 131], [78, 121]]

export function AutoSchematicSeed() {
  return (
    <Drawing seconds={3.5} on="slice" picture={<AxialSlice />}>
      <g className={styles.red}>
        {SPECKLES.map(([x, y], index) => (
          <Moving key={`${x} ${y}`} moves={{ opacity: [[0.48 + index * 0.02, 0], [0.55 + index * 0.02, 1]] }}>
            <rect className={styles.paint} x={x - 5} y={y - 5} width={10} height={10} />
          </Moving>
        ))}
      </g>
      <g transform={`translate(${LESION_CENTRE.join(' ')})`}>
        <Moving moves={{ opacity: [[0.38, 0], [0.42, 0.9], [0.48, 0.6], [0.62, 0]], size: [[0.38, 0.2], [0.48, 0.7], [0.62, 1]] }}>
          <circle className={styles.ripple} r={20} />
        </Moving>
      </g>
      <Moving moves={{ opacity: [[0.1, 0], [0.14, 1], [0.66, 1], [0.78, 0]], at: [[0.14, [158, 40]], [0.36, LESION_CENTRE]] }}>
        <SeedTargetCursor />
      </Moving>
    </Drawing>
  )
}

/** The positions of the two ends on the slider, from 0 to 1, with the times at which they are reached. */
const [NARROW, FITTING, WIDE] = [[0.3, 0.35], [0.25, 0.45], [0.15, 0.7]] as const
const SETTINGS = [[0.12, NARROW], [0.28, FITTING], [0.4, FITTING], [0.58, WIDE], [0.7, WIDE], [0.86, FITTING]] as const
const SLIDER = { x: 34, y: 178, length: 132 } as const

/** The shades along the slider, from dark to bright. */
const SHADES = Array.from({ length: 12 }, (_, index) => index / 12)

/**
 * Everything in the range is red. First it is too little, then the lesion, then far too much, and in the end the lesion
 * again.
 */
export function AutoSchematicRange() {
  const end = (side: 0 | 1) => SETTINGS.map(([time, range]) => [time, [range[side] * SLIDER.length, 0]] as const)
  return (
    <Drawing seconds={5} on="slice" picture={<AxialSlice />}>
      <g className={styles.tint}>
        <path d={`${borderPath(0, 2 * Math.PI, 13)}Z`} />
        <Moving moves={{ opacity: [[0.18, 0], [0.26, 1]] }}>
          <path d={lesionEllipsePath} />
        </Moving>
        <Moving moves={{ opacity: [[0.48, 0], [0.56, 1], [0.74, 1], [0.8, 0]] }}>
          <path fillRule="evenodd" d={BRAIN} />
        </Moving>
      </g>
      <g className={styles.slider} transform={`translate(${SLIDER.x} ${SLIDER.y})`}>
        <rect className={styles.track} x={-14} y={-12} width={SLIDER.length + 28} height={24} rx={12} />
        {SHADES.map((shade) => <rect key={shade} x={shade * SLIDER.length} y={-4} width={SLIDER.length / SHADES.length + 0.5} height={8} fill={`hsl(210 8% ${12 + shade ** 0.6 * 80}%)`} />)}
        <Moving moves={{ at: end(0), size: SETTINGS.map(([time, [low, high]]) => [time, [high - low, 1]] as const) }}>
          <path className={styles.band} d={`M0 0H${SLIDER.length}`} />
        </Moving>
        {([0, 1] as const).map((side) => (
          <Moving key={side} moves={{ at: end(side) }}>
            <circle className={styles.knob} r={6} />
          </Moving>
        ))}
      </g>
    </Drawing>
  )
}

/** The box leaves a margin around the lesion. */
const BOX = { from: [32, 48], to: [124, 154] } as const

export function AutoSchematicBox() {
  const { from: [x0, y0], to: [x1, y1] } = BOX
  return (
    <Drawing seconds={3.6} on="slice" picture={<AxialSlice />}>
      <g transform={`translate(${x0} ${y0})`}>
        <Moving moves={{ opacity: [[0.12, 0], [0.12, 1]], size: [[0.12, 0.01], [0.55, 1]] }}>
          <rect className={styles.box} width={x1 - x0} height={y1 - y0} />
        </Moving>
      </g>
      <Moving moves={{ opacity: appears(0.55) }}>
        {[[x0, y0], [x1, y0], [x0, y1], [x1, y1]].map(([x, y]) => <rect key={`${x} ${y}`} className={styles.handle} x={x! - 4} y={y! - 4} width={8} height={8} rx={1} />)}
      </Moving>
      <Pointer moves={{ opacity: passes(0.09, 0.66), at: [[0.12, BOX.from], [0.55, BOX.to]] }} />
    </Drawing>
  )
}

/** The lesion grows from slice to slice. */
export function AutoSchematicGrow() {
  return (
    <Drawing seconds={4.2} on="stack" picture={<SliceStack />}>
      {([[2, 0.2], [3, 0.35], [1, 0.45], [4, 0.55]] as const).map(([level, time]) => (
        <Moving key={level} moves={{ opacity: [[time, 0], [time + 0.07, 1]] }}>
          <g className={styles.red}>
            <ellipse className={styles.inside} {...lesionOf(level)} />
            <ellipse className={styles.solid} {...lesionOf(level)} />
          </g>
        </Moving>
      ))}
    </Drawing>
  )
}

/** The volume follows each correction. */
const VOLUMES = [[1.8, [[0.15, 0], [0.2, 0.6], [0.33, 0.6], [0.35, 0]]], [2.1, [[0.35, 0], [0.38, 1], [0.56, 1], [0.58, 0]]], [2.4, [[0.58, 0], [0.62, 1]]]] as const

export function AutoSchematicCorrect() {
  return (
    <Drawing seconds={4.5} on="slice" picture={<AxialSlice />}>
      <Brush />
      {VOLUMES.map(([cm3, opacity]) => (
        <Moving key={cm3} moves={{ opacity }}>
          <g className={styles.badge}>
            <rect x={118} y={164} width={74} height={28} rx={6} />
            <text x={155} y={183}>{inCm3(formatNumber(cm3, { decimals: 1 }))}</text>
          </g>
        </Moving>
      ))}
    </Drawing>
  )
}
