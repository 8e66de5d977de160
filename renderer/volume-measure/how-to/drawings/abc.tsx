import { useTranslation } from 'react-i18next'
import { AxialSlice, LESION_CENTRE, lesionPoint } from './axial-slice.tsx'
import { Drawing } from './drawing.tsx'
import styles from './drawings.module.css'
import { appears, Moving, passes, type Place } from './moving.tsx'
import { Pointer } from './pointer.tsx'
import { SliceStack, FIRST, LAST, LEVELS, levelOf } from './slice-stack.tsx'

const lineOf = ([from, to]: readonly Place[]) => `M${from!.join(' ')}L${to!.join(' ')}`
const A = { name: 'A', ends: [lesionPoint(Math.PI), lesionPoint(0)], letter: [112, 50], className: styles.a } as const
const B = { name: 'B', ends: [lesionPoint(-Math.PI / 2), lesionPoint(Math.PI / 2)], letter: [32, 88], className: styles.b } as const
type Diameter = typeof A | typeof B

function Finished({ name, ends, letter, className }: Diameter) {
  return (
    <g className={className}>
      <path className={styles.solid} d={lineOf(ends)} />
      {ends.map(([x, y]) => <circle key={x} className={styles.dot} cx={x} cy={y} />)}
      <text className={styles.text} x={letter[0]} y={letter[1]}>{name}</text>
    </g>
  )
}

/** A diameter that is drawn by dragging from one end to the other. */
function Drawn({ name, ends: [from, to], letter, className }: Diameter) {
  return (
    <>
      <g className={className}>
        <Moving moves={{ opacity: appears(0.15) }}>
          <circle className={styles.dot} cx={from[0]} cy={from[1]} />
          <Moving moves={{ drawn: [[0.15, 0], [0.6, 1]] }}>
            <path className={styles.line} pathLength={1} d={lineOf([from, to])} />
          </Moving>
        </Moving>
        <Moving moves={{ opacity: appears(0.6) }}>
          <circle className={styles.dot} cx={to[0]} cy={to[1]} />
          <text className={styles.text} x={letter[0]} y={letter[1]}>{name}</text>
        </Moving>
      </g>
      <Pointer moves={{ opacity: passes(0.12, 0.64), at: [[0.15, from], [0.6, to]] }} />
    </>
  )
}

export function AbcSchematicA() {
  return <Drawing seconds={4} on="slice" picture={<AxialSlice />}><Drawn {...A} /></Drawing>
}

export function AbcSchematicB() {
  return (
    <Drawing seconds={4} on="slice" picture={<><AxialSlice /><Finished {...A} /></>}>
      <Drawn {...B} />
      <Moving moves={{ opacity: appears(0.62) }}>
        <path className={`${styles.solid} ${styles.white}`} d={rightAngle(9)} />
      </Moving>
    </Drawing>
  )
}

/** The sign for a right angle, where the two diameters cross. */
function rightAngle(side: number): string {
  const towards = ([x, y]: Place, [toX, toY]: Place): Place => {
    const distance = Math.hypot(toX - x, toY - y)
    return [((toX - x) / distance) * side, ((toY - y) / distance) * side]
  }
  const [alongA, alongB] = [towards(LESION_CENTRE, A.ends[1]), towards(LESION_CENTRE, B.ends[1])]
  const at = (...steps: Place[]) => steps.reduce(([x, y], [dx, dy]) => [x + dx, y + dy], LESION_CENTRE).map((value) => value.toFixed(1)).join(' ')
  return `M${at(alongA)}L${at(alongA, alongB)}L${at(alongB)}`
}

export function AbcSchematicC() {
  const { t } = useTranslation('viewer')
  const share = 1 / LEVELS.length
  const bracketAt = Math.min(0.95, LAST * share + 0.06)
  const marks = [[FIRST, t('volumeMeasure.abc.c.markFirst')], [LAST, t('volumeMeasure.abc.c.markLast')]] as const
  // The marked slice moves on step by step and stays on each slice for the same time.
  const scrolled = LEVELS.flatMap((_, level) => [level * share, (level + 1) * share - 0.03].map((time) => [time, [0, levelOf(level).cy]] as const)).slice(1)
  return (
    <Drawing seconds={5.6} on="stack" picture={<SliceStack />}>
      {marks.map(([level, label]) => (
        <Moving key={level} moves={{ opacity: appears(level * share) }}>
          <g className={styles.marked}>
            <ellipse className={styles.dashed} {...levelOf(level)} />
            <text className={styles.word} x={38} y={levelOf(level).cy}>
              {label.split(' ').map((word, line) => <tspan key={line} x={38} dy={line && 13}>{word}</tspan>)}
            </text>
          </g>
        </Moving>
      ))}
      <Moving moves={{ opacity: [[0.95, 1], [1, 0]], at: scrolled }}>
        <g className={styles.current}>
          <ellipse className={styles.solid} {...levelOf(0)} cy={0} />
        </g>
      </Moving>
      <Moving moves={{ opacity: appears(bracketAt) }}>
        <g className={styles.c}>
          <path className={styles.solid} d={`M168 ${levelOf(FIRST).cy}h7V${levelOf(LAST).cy}h-7`} />
          <text className={styles.text} x={179} y={106}>C</text>
        </g>
      </Moving>
    </Drawing>
  )
}
