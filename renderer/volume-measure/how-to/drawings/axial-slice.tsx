/** Draws an image of the head with a lesion. */
import type { Place } from './moving.tsx'
import styles from './drawings.module.css'

export const LESION_CENTRE: Place = [78, 101]
const LONG = 43
const SHORT = 28
const TURNED = -1.02

/** A point on the border of the lesion, or `inset` inside of it. The angles 0 and π are the ends of the longest diameter. */
export function lesionPoint(angle: number, inset = 0): Place {
  const reach = 1 + 0.035 * Math.cos(3 * angle + 0.5)
  const [along, across] = [(LONG * reach - inset) * Math.cos(angle), (SHORT * reach - inset) * Math.sin(angle)]
  const [cos, sin] = [Math.cos(TURNED), Math.sin(TURNED)]
  return [LESION_CENTRE[0] + along * cos - across * sin, LESION_CENTRE[1] + along * sin + across * cos]
}

const pathOf = (places: readonly Place[]): string => `M${places.map((place) => place.map((value) => value.toFixed(1)).join(' ')).join('L')}`

/** The path along the border of the lesion from one angle to another. */
export const borderPath = (from: number, to: number, inset = 0): string =>
  pathOf(Array.from({ length: 49 }, (_, step) => lesionPoint(from + ((to - from) * step) / 48, inset)))

export const lesionEllipsePath = `${borderPath(0, 2 * Math.PI)}Z`

const onBrain = (angle: number, part: number): string => `${(100 + 80 * part * Math.cos(angle)).toFixed(1)} ${(100 + 91 * part * Math.sin(angle)).toFixed(1)}`

/** The folds of the brain. They run from its edge inwards. */
const FOLDS = Array.from({ length: 24 }, (_, index) => {
  const angle = ((index + 0.5) * Math.PI) / 12
  const bend = index % 2 ? 0.09 : -0.07
  return `M${onBrain(angle, 1)}Q${onBrain(angle + bend, 0.94)} ${onBrain(angle + bend / 3, index % 3 ? 0.88 : 0.83)}`
}).join('')

const FLUID = 'M130 66C142 70 146 88 139 101C141 116 153 124 150 139C138 139 130 122 129 106C128 92 132 80 130 66Z'

/** The head without the lesion, as on every image of the series. */
export function Head() {
  return (
    <>
      <ellipse className={styles.bone} cx={100} cy={100} rx={86} ry={97} />
      <ellipse className={styles.brain} cx={100} cy={100} rx={80} ry={91} />
      <path className={styles.fold} d={`${FOLDS}M100 12C100 44 118 64 120 96C121 128 102 152 100 188`} />
      <path className={styles.fluid} d={FLUID} />
    </>
  )
}

export function AxialSlice() {
  return (
    <>
      <Head />
      <path className={styles.swelling} d={`${borderPath(0, 2 * Math.PI, -7)}Z`} />
      <path className={styles.lesion} d={lesionEllipsePath} />
      <path className={styles.core} d={`${borderPath(0, 2 * Math.PI, 13)}Z`} />
    </>
  )
}

/** The brain without its fluid. This is what a range that is too wide covers. */
export const BRAIN = `M20 100A80 91 0 0 1 180 100A80 91 0 0 1 20 100Z${FLUID}`
