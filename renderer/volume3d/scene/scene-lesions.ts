/** Shows the saved lesions as bodies in the volume. */
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { lesionInVolume, sizeOfLesion, type LesionSize } from './lesion-outlines.ts'
import { tellPainter } from './show-volume.ts'
import { throughPoint } from './three-planes.ts'
import { changeScene, sceneNow } from './volume-scene.ts'

const sizes = new Map<string, LesionSize>()

/** Replaces all lesions that were shown before. */
export function showLesions(lesions: readonly VolumeResultRecord[], instances: readonly InstanceRecord[]): void {
  const grid = sceneNow()?.grid
  if (!grid) return
  sizes.clear()
  const slices = lesions.map((lesion) => lesionInVolume(lesion, instances, grid))
  for (const [index, { id }] of lesions.entries()) {
    const size = sizeOfLesion(slices[index]!, grid)
    if (size) sizes.set(id, size)
  }
  changeScene({ lesions, isMarking: true })
  tellPainter({ type: 'lesions', lesions: slices })
}

export const setLesionVisible = (id: string, isVisible: boolean): void =>
  changeScene(({ hiddenLesions }) => ({ hiddenLesions: isVisible ? hiddenLesions.filter((each) => each !== id) : [...hiddenLesions, id] }))

/** How much of the view's height a lesion fills once the user has gone to it. */
const GO_TO_LESION_FILL_FRACTION = 0.35
const LEAST_HEIGHT_MM = 40

/** Brings the view close to the lesion and lets the three images cross in it. */
export function goToLesion(id: string): void {
  const size = sizes.get(id)
  if (!size) return
  const { centre, diagonal } = size
  changeScene(({ eye, planes, grid }) => ({
    eye: { ...eye, centre, height: Math.max(diagonal / GO_TO_LESION_FILL_FRACTION, LEAST_HEIGHT_MM) },
    planes: { ...throughPoint(planes, centre, grid), isOn: true, showVolume: false },
  }))
}
