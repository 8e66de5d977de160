/** Knows which arrows point at something that is hidden by what lies in front of it, or was cut away. */
import { createStore } from 'zustand/vanilla'
import { endAll } from '../../ui/index.ts'
import { arrows } from '../engine/arrows.ts'
import { askPainter, pictureOnScreen } from '../scene/show-volume.ts'

/** The ids of these arrows. */
export const hiddenArrows = createStore<readonly string[]>(() => [])

export async function findHiddenArrows(): Promise<void> {
  const shown = arrows.getState()
  const areHidden = shown.length > 0 ? await askPainter({ about: 'hidden', points: shown.map(({ tip }) => tip) }) : []
  hiddenArrows.setState(shown.filter((_, index) => areHidden[index]).map(({ id }) => id), true)
}

export const followHiddenArrows = (): (() => void) => endAll([arrows, pictureOnScreen].map(({ subscribe }) => subscribe(() => void findHiddenArrows())))
