/** Decides what the user is asked about before he leaves something. */
import { allWork, type HeldWork, type WorkKind } from '#shared/windows/held-work.ts'
import type { Held } from './held-work.ts'

/** What is left: lesions in cells, the planes of MPR, the window for MPR, 3-D or curved MPR, the open study with that window, or the page's own window. */
export type Left = 'lesions' | 'planes' | 'advancedWindow' | 'study' | 'window'

/** Whether the user may have switched the question about this off. */
export const isDrawing = (kind: WorkKind): boolean => kind !== 'lesions' && kind !== 'exports'

type Circumstances = {
  readonly held: Held
  /** How many lesions would be lost. Which these are depends on the cells that are left. */
  readonly lesions: number
  readonly asksAboutDrawings: boolean
}

export function workToAskAbout(left: Left, { held, lesions, asksAboutDrawings }: Circumstances): HeldWork {
  const { here, inAdvancedWindow, isGivenUp } = held
  if (isGivenUp) return {}
  const ending = {
    lesions: {}, planes: here, advancedWindow: inAdvancedWindow, study: allWork(here, inAdvancedWindow), window: allWork(here, inAdvancedWindow),
  }[left]
  const asked = Object.entries(ending).filter(([kind]) => asksAboutDrawings || !isDrawing(kind as WorkKind))
  return allWork({ ...Object.fromEntries(asked), lesions })
}
