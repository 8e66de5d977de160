/** Shows the bones of a CT: everything from a threshold in Hounsfield units up. */
import type { Colouring } from '../../../workers/volume3d/messages.ts'

export const MPR_3D_BONE_THRESHOLD_MIN_HU = 100
export const MPR_3D_BONE_THRESHOLD_MAX_HU = 1000
export const MPR_3D_DEFAULT_BONE_THRESHOLD_HU = 200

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
      [3071, 1],
    ],
    colours: [
      [-3024, 0.45, 0.28, 0.2], [100, 0.62, 0.42, 0.31], [220, 0.8, 0.64, 0.49], [420, 0.9, 0.79, 0.65],
      [800, 0.94, 0.87, 0.75], [1600, 0.97, 0.93, 0.86], [3071, 1, 1, 1],
    ],
    light: { ambient: 0.28, diffuse: 0.7, specular: 0.14, specularPower: 28 },
  }
}
