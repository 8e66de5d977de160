/** Cutting and bringing back are steps of the same history for undo as the arrows. */
import { recordOwnStep } from '../../tools/index.ts'
import type { Outline } from '../../../workers/volume3d/messages.ts'
import { continuedScene } from './continued-scene.ts'
import { seenAbove, takesAway } from './loop-hits.ts'
import { askPainter } from './show-volume.ts'
import { changeScene, sceneNow, toDraw, type VolumeScene } from './volume-scene.ts'

type Reversal = Parameters<typeof recordOwnStep>[1]

/** What the arrows and the cuts of the 3-D view belong to, whichever volume of the series it shows. */
export const CANVAS_ID = 'volume3d'

const CUTTING = ['cuts', 'cutPlane', 'isCropOn', 'cropBox'] as const
type CutSetting = (typeof CUTTING)[number]

/** A plane or a box that is only shown as a frame takes nothing away. */
function cutAway(scene: VolumeScene): string {
  const { box, cutPlane } = toDraw(scene)
  return JSON.stringify([scene.cuts, box, cutPlane])
}

/** Another volume may be on screen by now, in which the same part of the patient lies elsewhere. */
const backTo = (before: VolumeScene, settings: readonly CutSetting[]): Reversal => () => {
  const now = sceneNow()!
  const wanted = before.grid === now.grid ? before : continuedScene(before, now.grid)
  changeScene(Object.fromEntries(settings.map((setting) => [setting, wanted[setting]])))
  return backTo(now, settings)
}

/** Makes one step for undo of all that is cut away or brought back until the answered function is called. */
export function beginCut(): () => void {
  const before = sceneNow()
  return () => {
    const now = sceneNow()
    if (!before || !now || cutAway(before) === cutAway(now)) return
    const changed = CUTTING.filter((setting) => before[setting] !== now[setting])
    recordOwnStep([CANVAS_ID], backTo(before, changed), () => sceneNow() !== null)
  }
}

/** Changes the scene, with a step for undo if that cuts something away or brings it back. */
export function changeCuts(change: Parameters<typeof changeScene>[0]): void {
  const finish = beginCut()
  changeScene(change)
  finish()
}

/** Cuts away everything that is seen inside the outline, in pixels of the view as it is now. A loop that takes nothing away is no cut. */
export async function cutFreehand(outline: Outline): Promise<void> {
  const scene = sceneNow()
  if (!scene) return
  const { cuts, eye, size, grid } = scene
  const cut = { outline, eye, ...size, grid }
  if (takesAway(cut, cuts) && (await askPainter({ about: 'cut', cut, above: seenAbove(scene) }))) changeCuts((now) => ({ cuts: [...now.cuts, cut] }))
}
