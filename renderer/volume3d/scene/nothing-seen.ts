/** Finds out why the 3-D view is black: tissue that is not dense or bright enough does not show. */
import { isVisible } from '../../../workers/volume3d/painting/colour-table.ts'
import { MPR_3D_BONE_THRESHOLD_MIN_HU } from '../colourings/bone-colouring.ts'
import { MR_3D_INTENSITY_MIN } from '../colourings/mr-colourings.ts'
import type { SceneSettings } from './use-scene-settings.ts'
import { colouringOf } from './volume-scene.ts'

/** What would show something: another setting, or only the images themselves. */
type Remedy = 'threshold' | 'intensity' | 'mip' | 'images'

/** Answers undefined if something of the volume can be seen. */
export function whyNothingIsSeen(scene: SceneSettings, hasSliders: boolean): Remedy | undefined {
  const shows = (change: Partial<SceneSettings>) => isVisible(colouringOf({ ...scene, ...change }), scene.highest)
  if (scene.planes.isOn || shows({})) return undefined
  const { mr, isMr } = scene
  if (!hasSliders) return shows({ mr: { ...mr, projection: 'mip' } }) ? 'mip' : 'images'
  if (isMr) return shows({ mr: { ...mr, intensity: MR_3D_INTENSITY_MIN } }) ? 'intensity' : 'images'
  return shows({ boneThreshold: MPR_3D_BONE_THRESHOLD_MIN_HU }) ? 'threshold' : 'images'
}
