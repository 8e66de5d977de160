import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { volumeScene, type VolumeScene } from './volume-scene.ts'

export type SceneSettings = Omit<VolumeScene, 'eye'>

/** All but where it is seen from, which changes with each move of the hand. */
export const useSceneSettings = (): SceneSettings | null =>
  useStore(volumeScene, useShallow(({ scene }) => {
    if (!scene) return null
    const { eye: _, ...settings } = scene
    return settings
  }))
