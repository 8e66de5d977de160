/** Bone of a CT, from a threshold in Hounsfield units up. */
import type { Look } from '../../../workers/volume3d/messages.ts'

export const MPR_3D_BONE_THRESHOLD_MIN_HU = 100
export const MPR_3D_BONE_THRESHOLD_MAX_HU = 1000
export const MPR_3D_DEFAULT_BONE_THRESHOLD_HU = 200

/** Where dense bone is wholly opaque, unless the threshold has come that far: opacity never falls as values rise. */
const DENSE = [[400, 0.9, 130], [520, 1, 180], [1200, 1, 400]] as const

export function buildBoneVrPreset(threshold: number): Look {
  const near = (away: number) => Math.floor(threshold + away + 0.5)
  return {
    opacity: [
      [-3024, 0], [-200, 0], [near(-40), 0], [near(0), 0.08], [near(40), 0.35], [near(100), 0.65],
      ...DENSE.map(([value, opacity, away]) => [Math.max(value, near(away)), opacity] as const),
      [3071, 1],
    ],
    colours: [
      [-3024, 0.45, 0.28, 0.2], [100, 0.62, 0.42, 0.31], [220, 0.8, 0.64, 0.49], [420, 0.91, 0.82, 0.69],
      [800, 0.97, 0.92, 0.83], [1600, 1, 0.98, 0.94], [3071, 1, 1, 1],
    ],
    light: { ambient: 0.3, diffuse: 0.78, specular: 0.16, specularPower: 24 },
  }
}
