import { useTranslation } from 'react-i18next'
import { AxialSlice, borderPath, lesionEllipsePath, lesionPoint } from './axial-slice.tsx'
import { Brush, BRUSH_RADIUS, Paint } from './brush.tsx'
import { Drawing } from './drawing.tsx'
import styles from './drawings.module.css'
import { appears, Moving, passes } from './moving.tsx'
import { Pointer } from './pointer.tsx'
import { lesionOf, SliceStack } from './slice-stack.tsx'

/** An outline drawn with the pen, once around the lesion. */
export function SliceSchematicOutline() {
  return (
    <Drawing seconds={4.4} on="slice" picture={<AxialSlice />}>
      <g className={styles.red}>
        <Moving moves={{ opacity: appears(0.74) }}>
          <path className={styles.inside} d={lesionEllipsePath} />
        </Moving>
        <Moving moves={{ opacity: [[0.12, 0], [0.12, 1]], drawn: [[0.12, 0], [0.72, 1]] }}>
          <path className={styles.line} pathLength={1} d={lesionEllipsePath} />
        </Moving>
      </g>
      <Pointer path={lesionEllipsePath} moves={{ opacity: passes(0.1, 0.81), along: [[0.12, 0], [0.72, 1]] }} pressed={passes(0.11, 0.74)} />
    </Drawing>
  )
}

/** The brush goes once around inside the border and runs over it at the end. */
const PAINTED = { path: `${borderPath(1.1, 1.1 + 2 * Math.PI, BRUSH_RADIUS + 0.5)}L${lesionPoint(1.1, -7).join(' ')}`, from: 0.12, to: 0.48 }
/** The eraser goes along the outside of the border. */
const ERASED = { path: borderPath(0.45, 1.75, -BRUSH_RADIUS), from: 0.55, to: 0.74 }

export function SliceSchematicBrush() {
  const { t } = useTranslation('viewer')
  return (
    <Drawing seconds={5.2} on="slice" picture={<AxialSlice />}>
      <Paint adds={PAINTED} erases={ERASED} />
      <Brush sign="+" {...PAINTED} />
      <Brush sign="−" {...ERASED} />
      <Moving moves={{ opacity: passes(0.5, 0.8) }}>
        <g className={styles.key}>
          <rect width={42} height={24} rx={5} />
          <text x={21} y={16.5}>{t('volumeMeasure.slice.brush.ctrl')}</text>
        </g>
      </Moving>
    </Drawing>
  )
}

const CLICKS = [0.15, 1.1, 2.2, 3.4, 4.6, 5.7].map((angle, index) => ({ angle, place: lesionPoint(angle), time: 0.08 + index * 0.14 }))
/** The last stop is the first point again, where a double click closes the outline. */
const STOPS = [...CLICKS, { angle: CLICKS[0]!.angle + 2 * Math.PI, place: CLICKS[0]!.place, time: 0.9 }]
const PRESSES = [...STOPS.map(({ time }) => time), 0.945]

/** The mouse moves straight from click to click, while the line follows the border. */
export function SliceSchematicEdgeSnap() {
  return (
    <Drawing seconds={4.8} on="slice" picture={<><AxialSlice /><path className={styles.guide} d={lesionEllipsePath} /></>}>
      <g className={styles.red}>
        {CLICKS.map(({ angle, time }, index) => (
          <Moving key={time} moves={{ opacity: [[time + 0.04, 0], [time + 0.04, 1]], drawn: [[time + 0.04, 0], [STOPS[index + 1]!.time, 1]] }}>
            <path className={styles.line} pathLength={1} d={borderPath(angle, STOPS[index + 1]!.angle)} />
          </Moving>
        ))}
      </g>
      {CLICKS.map(({ place: [x, y], time }) => (
        <Moving key={time} moves={{ opacity: appears(time) }}>
          <circle className={`${styles.dot} ${styles.white}`} cx={x} cy={y} />
        </Moving>
      ))}
      <Pointer
        moves={{ opacity: [[0.08, 1], [0.98, 1], [1, 0]], at: STOPS.flatMap(({ place, time }) => [[time, place], [time + 0.04, place]] as const) }}
        pressed={PRESSES.flatMap((time) => [[time, 0], [time + 0.005, 1], [time + 0.02, 1], [time + 0.035, 0]] as const)}
      />
    </Drawing>
  )
}

/** Every other slice is outlined by hand, and those in between are filled in. */
export function SliceSchematicFill() {
  return (
    <Drawing seconds={4.4} on="stack" picture={<SliceStack />}>
      {[1, 3, 5].map((level, index) => (
        <Moving key={level} moves={{ opacity: appears(0.2 + index * 0.1) }}>
          <g className={styles.red}>
            <ellipse className={styles.inside} {...lesionOf(level)} />
            <ellipse className={styles.solid} {...lesionOf(level)} />
          </g>
        </Moving>
      ))}
      <Moving moves={{ opacity: appears(0.55) }}>
        <g className={styles.marked}>
          {[2, 4].map((level) => (
            <g key={level}>
              <ellipse className={styles.inside} {...lesionOf(level)} />
              <ellipse className={styles.dashed} {...lesionOf(level)} />
            </g>
          ))}
        </g>
      </Moving>
    </Drawing>
  )
}
