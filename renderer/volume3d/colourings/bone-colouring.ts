/** Shows the bones of a CT: everything from a threshold in Hounsfield units up. */
import type { Colouring } from '../../../workers/volume3d/messages.ts'

export const MPR_3D_BONE_THRESHOLD_MIN_HU = 100
const MPR_3D_BONE_THRESHOLD_MAX_HU = 1000
export const MPR_3D_DEFAULT_BONE_THRESHOLD_HU = 200

/** Some dental scanners write greys from 0 on instead of Hounsfield units. In these, water has about 1000, and bone more. */
const GREY_OF_WATER = 1000

type Greys = { readonly isHounsfield: boolean; readonly highest: number }

/** The threshold that the slider can reach: with greys, as far as there is bone. */
export const mostBoneThreshold = ({ isHounsfield, highest }: Greys): number =>
  isHounsfield || !Number.isFinite(highest) ? MPR_3D_BONE_THRESHOLD_MAX_HU : Math.max(MPR_3D_BONE_THRESHOLD_MAX_HU, Math.ceil(highest / 5) * 5)

/** The threshold from which bone is seen at first, without the soft tissue around it. */
export function startingBoneThreshold({ isHounsfield, highest }: Greys): number {
  const inGreys = GREY_OF_WATER + MPR_3D_DEFAULT_BONE_THRESHOLD_HU
  return isHounsfield || highest < inGreys + MPR_3D_DEFAULT_BONE_THRESHOLD_HU ? MPR_3D_DEFAULT_BONE_THRESHOLD_HU : inGreys
}

/**
 * Dense bone is wholly opaque from fixed values on. A high threshold pushes them upwards, for opacity must never fall
 * as values rise.
 */
const DENSE = [[400, 0.9, 130], [520, 1, 180], [1200, 1, 400]] as const

export function buildBoneVrPreset(threshold: number): Colouring {
  const near = (away: number) => Math.floor(threshold + away + 0.5)
  return {
    opacity: [
      [-3024, 0], [-200, 0], [near(-40), 0], [near(0), 0.08], [near(40), 0.35], [near(100), 0.65],
      ...DENSE.map(([value, opacity, away]) => [Math.max(value, near(away)), opacity] as const),
      [Math.max(3071, near(500)), 1],
    ],
    colours: [
      [-3024, 0.45, 0.28, 0.2], [100, 0.62, 0.42, 0.31], [220, 0.8, 0.64, 0.49], [420, 0.9, 0.79, 0.65],
      [800, 0.94, 0.87, 0.75], [1600, 0.97, 0.93, 0.86], [3071, 1, 1, 1],
    ],
    light: { ambient: 0.28, diffuse: 0.7, specular: 0.14, specularPower: 28 },
  }
}
