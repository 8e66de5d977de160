/** Draws a round brush and what it paints or erases. */
import { useId, type ReactNode } from 'react'
import styles from './drawings.module.css'
import { Moving, passes } from './moving.tsx'

type Stroke = { readonly path: string; readonly from: number; readonly to: number }

export const BRUSH_RADIUS = 14.5

function Trace({ path, from, to }: Stroke) {
  return (
    <Moving moves={{ opacity: [[from, 0], [from, 1]], drawn: [[from, 0], [to, 1]] }}>
      <path className={styles.trace} strokeWidth={BRUSH_RADIUS * 2} pathLength={1} d={path} />
    </Moving>
  )
}

type PaintProps = {
  readonly adds: Stroke
  readonly erases: Stroke
  /** Shapes that were painted before. */
  readonly children?: ReactNode
}

export function Paint({ adds, erases, children }: PaintProps) {
  const mask = useId()
  return (
    <>
      <mask id={mask} maskUnits="userSpaceOnUse" x={0} y={0} width={200} height={200}>
        <rect width={200} height={200} fill="#fff" />
        <Trace {...erases} />
      </mask>
      <g className={styles.paint} mask={`url(#${mask})`}>
        {children}
        <Trace {...adds} />
      </g>
    </>
  )
}

/** The brush appears a little before its stroke and disappears a little after it. */
export function Brush({ sign, path, from, to }: Stroke & { readonly sign: '+' | '−' }) {
  return (
    <Moving path={path} moves={{ opacity: passes(from - 0.03, to + 0.02), along: [[from, 0], [to, 1]] }}>
      <g className={sign === '+' ? styles.adds : styles.erases}>
        <circle className={styles.brush} r={BRUSH_RADIUS} />
        <path className={styles.sign} d={sign === '+' ? 'M-6 0H6M0 -6V6' : 'M-6 0H6'} />
      </g>
    </Moving>
  )
}
