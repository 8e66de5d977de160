import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { volumeScene, type VolumeScene } from './volume-scene.ts'

export type SceneSettings = Omit<VolumeScene, 'eye'>

/** The scene without its camera, which changes with each movement of a drag and would render the page each time. */
export const useSceneSettings = (): SceneSettings | null =>
  useStore(volumeScene, useShallow(({ scene }) => {
    if (!scene) return null
    const { eye: _, ...settings } = scene
    return settings
  }))
