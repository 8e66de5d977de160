/** What stands for the volume tool and its methods: the same scene as in the drawings, without movement. */
import type { CSSProperties, ReactNode } from 'react'
import type { Method } from '../../lesions/lesion.ts'
import { Diameters } from './abc.tsx'
import { AxialSlice, LESION_CENTRE, lesionEllipsePath } from './axial-slice.tsx'
import styles from './drawings.module.css'

/** So much of the slice is seen around the lesion. */
const SIDE = 104
/**
 * The square is centred on the lesion: 78 - 52 and 101 - 52 give "26 49 104 104". Scenes in the
 * 200-unit space of the drawings fit without conversion.
 */
const CLOSE_UP = [LESION_CENTRE[0] - SIDE / 2, LESION_CENTRE[1] - SIDE / 2, SIDE, SIDE].join(' ')

/**
 * Each entry is bare SVG content in the coordinates of the slice, so it needs an `<svg>` around
 * it, which `Picture` supplies. In `slice`, `y` also picks the style: 0 is falsy, so the middle
 * level gets the larger, dashed outline, and the levels at 30 and -30 the smaller, solid ones.
 */
export const VOLUME_METHOD_ICON: Readonly<Record<Method, ReactNode>> = {
  abc: <><AxialSlice /><Diameters /></>,
  slice: (
    <g transform={`translate(${LESION_CENTRE.join(' ')})`}>
      {[30, 0, -30].map((y) => (
        <g key={y}>
          <ellipse className={styles.level} cy={y} rx={44} ry={15} />
          <g className={y ? styles.red : styles.marked}>
            <ellipse className={styles.inside} cy={y} rx={y ? 20 : 28} ry={y ? 7 : 9} />
            <ellipse className={y ? styles.solid : styles.dashed} cy={y} rx={y ? 20 : 28} ry={y ? 7 : 9} />
          </g>
        </g>
      ))}
    </g>
  ),
  auto: (
    <>
      <AxialSlice />
      <path className={styles.paint} d={lesionEllipsePath} />
      <g className={styles.white} transform={`translate(${LESION_CENTRE.join(' ')})`}>
        <path className={styles.solid} d="M0 -20V-9M0 20V9M-20 0H-9M20 0H9" />
        <circle className={styles.dot} />
      </g>
    </>
  ),
}

type PictureProps = { readonly size: number; readonly children: ReactNode }

/** The smaller, the bolder. */
function Picture({ size, children }: PictureProps) {
  // The result is in units of the view box, of which one is `size / SIDE` pixels wide. At size 48
  // it is 4.12 units or 1.9 pixels, at 62 it is 3.58 units or 2.13 pixels. A size of 0 would
  // divide by zero.
  const pen = ((1.1 + size / 60) * SIDE) / size
  return (
    <svg className={styles.methodPicture} style={{ '--pen': `${pen}px` } as CSSProperties} viewBox={CLOSE_UP} width={size} height={size} aria-hidden>
      {children}
    </svg>
  )
}

export function MethodPicture({ id, size = 48 }: { readonly id: Method; readonly size?: number }) {
  return <Picture size={size}>{VOLUME_METHOD_ICON[id]}</Picture>
}

/** The lesion as a body, one slice through it, and its height. */
export function VolumeToolPicture({ size = 62 }: { readonly size?: number }) {
  // The shift by 9 to the left makes room for the height bracket, which ends at 51. The bracket
  // runs from -38 to 38, the vertical radius of the body, so both must change together.
  return (
    <Picture size={size}>
      <g transform={`translate(${LESION_CENTRE[0] - 9} ${LESION_CENTRE[1]})`}>
        <ellipse className={styles.body} rx={27} ry={38} />
        <ellipse className={styles.level} rx={37} ry={14} />
        <path className={styles.upper} d="M-27 0A27 38 0 0 1 27 0A27 9 0 0 1 -27 0Z" />
        <path className={`${styles.solid} ${styles.c}`} d="M43 -38H51V38H43" />
      </g>
    </Picture>
  )
}
