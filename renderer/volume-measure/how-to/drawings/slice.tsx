/*
 * Builds the animated drawings for outlining a lesion slice by slice: with a pen, with a brush, by
 * snapping to the border, and by filling in slices. Each one hands `Drawing` a fixed picture and
 * lays moving parts over it, which take their shapes from the same geometry as the picture and
 * therefore lie exactly on the lesion. Times in the tracks must ascend and lie between `BEGIN` and
 * 1, since `Moving` puts its own keyframes before and after them.
 */
import { useTranslation } from 'react-i18next'
import { AxialSlice, borderPath, lesionEllipsePath, lesionPoint } from './axial-slice.tsx'
import { Brush, ERASES } from './brush.tsx'
import { Drawing } from './drawing.tsx'
import styles from './drawings.module.css'
import { appears, Moving, passes } from './moving.tsx'
import { Pointer } from './pointer.tsx'
import { FIRST, LAST, lesionOf, SliceStack } from './slice-stack.tsx'

/** An outline drawn with the pen, once around the lesion. */
export function SliceSchematicOutline() {
  // `drawn` and `along` have the same track and the same path, which keeps the ring at the tip of
  // the growing line. The two opacity values at 0.12 make the line appear at once instead of
  // fading in.
  return (
    <Drawing seconds={4.4} on="slice" picture={<AxialSlice />}>
      <g className={styles.red}>
        <Moving moves={{ opacity: [[0.12, 0], [0.12, 1]], drawn: [[0.12, 0], [0.72, 1]] }}>
          <path className={styles.line} pathLength={1} d={lesionEllipsePath} />
        </Moving>
      </g>
      <Pointer path={lesionEllipsePath} moves={{ opacity: passes(0.1, 0.81), along: [[0.12, 0], [0.72, 1]] }} />
    </Drawing>
  )
}

export function SliceSchematicBrush() {
  const { t } = useTranslation('viewer')
  // The key shares the track `ERASES` with the minus sign of the brush, so both come and go
  // together.
  return (
    <Drawing seconds={5.2} on="slice" picture={<AxialSlice />}>
      <Brush />
      <Moving moves={{ opacity: ERASES }}>
        <g className={styles.key}>
          <rect width={42} height={24} rx={5} />
          <text x={21} y={16.5}>{t('volumeMeasure.slice.brush.ctrl')}</text>
        </g>
      </Moving>
    </Drawing>
  )
}

/** The angles at which the user clicks on the border. */
const CLICKS = [0.15, 1.1, 2.2, 3.4, 4.6, 5.7] as const
/**
 * The clicks fall at 0.08, 0.22, 0.36, 0.5, 0.64 and 0.78. The first is exactly `BEGIN`, the
 * earliest time a track may have.
 */
const CLICK_TIMES = CLICKS.map((_, index) => 0.08 + index * 0.14)

/** The line snaps to the border from click to click. A double click on the first point closes it. */
export function SliceSchematicEdgeSnap() {
  // Each piece of the line shows up 0.04 after the click it starts from. The last piece runs from
  // 5.7 to 0.15 + 2π, about 6.43; without the full turn it would go backwards around almost the
  // whole lesion. From 0.78 on, the ring swells twice on the first point for the double click.
  return (
    <Drawing seconds={4.8} on="slice" picture={<><AxialSlice /><path className={styles.guide} d={lesionEllipsePath} /></>}>
      <g className={styles.red}>
        {CLICKS.map((angle, index) => (
          <Moving key={angle} moves={{ opacity: appears(CLICK_TIMES[index]! + 0.04) }}>
            <path className={styles.solid} d={borderPath(angle, CLICKS[index + 1] ?? CLICKS[0] + 2 * Math.PI)} />
          </Moving>
        ))}
      </g>
      {CLICKS.map((angle, index) => (
        <g key={angle} transform={`translate(${lesionPoint(angle).join(' ')})`}>
          <Moving moves={{ opacity: appears(CLICK_TIMES[index]!) }}>
            <circle className={`${styles.dot} ${styles.white}`} />
          </Moving>
        </g>
      ))}
      <g transform={`translate(${lesionPoint(CLICKS[0]).join(' ')})`}>
        <Moving moves={{ opacity: appears(0.78), size: [[0.78, 1], [0.83, 1.5], [0.89, 1], [0.94, 1.5], [1, 1]] }}>
          <circle className={styles.pointer} r={6} />
        </Moving>
      </g>
    </Drawing>
  )
}

/** The first and the last slice are outlined by hand, and those in between are filled in. */
export function SliceSchematicFill() {
  // The outlines of levels 1 and 4 appear at 0.2 and 0.3, those between them together at 0.55. The
  // levels 2 and 3 are written out and must follow if `FIRST` or `LAST` changes.
  return (
    <Drawing seconds={4.4} on="stack" picture={<SliceStack />}>
      {[FIRST, LAST].map((level, index) => (
        <Moving key={level} moves={{ opacity: appears(0.2 + index * 0.1) }}>
          <g className={styles.red}>
            <ellipse className={styles.inside} {...lesionOf(level)} />
            <ellipse className={styles.solid} {...lesionOf(level)} />
          </g>
        </Moving>
      ))}
      <Moving moves={{ opacity: appears(0.55) }}>
        <g className={styles.marked}>
          {[2, 3].map((level) => (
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
