import { useStore } from 'zustand'
import { pictureOnScreen } from '../scene/show-volume.ts'
import { useSceneSettings } from '../scene/use-scene-settings.ts'
import type { VolumeScene } from '../scene/volume-scene.ts'
import { placeOnView, type Point } from '#shared/geometry/view-place.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'

export type ShownScene = VolumeScene & {
  /** Where a point of the patient is seen in the picture on screen. */
  place(point: Vector3): Point
}

/** The scene with the camera of the picture on screen, which may be a moment behind the hand. */
export function useShownScene(): ShownScene | null {
  const scene = useSceneSettings()
  const eye = useStore(pictureOnScreen, (state) => state.eye)
  return scene && eye && { ...scene, eye, place: (point) => placeOnView(eye, scene.size, point) }
}
