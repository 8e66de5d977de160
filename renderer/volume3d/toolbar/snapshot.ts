/** Saves and copies pictures of the volume. */
import { copyPicture, pictureOfViews, savePicture } from '../../volume-window/index.ts'
import { withFinestPicture } from '../scene/show-volume.ts'
import { findHiddenArrows, hiddenArrows } from '../view/hidden-arrows.ts'
import { VOLUME_VIEW_ID } from '../view/volume-picture.tsx'

/** The user hears when faint arrows were left out of the picture, or he would miss them later. */
type Outcome = 'saved' | 'savedWithoutFaint' | 'saveFailed' | 'canceled'

const captureVolume3dSnapshot = (): Promise<HTMLCanvasElement | undefined> =>
  withFinestPicture(async () => {
    await findHiddenArrows()
    const picture = await pictureOfViews(document.getElementById(VOLUME_VIEW_ID)!)
    if (!picture) throw new Error('There is nothing to be seen')
    return picture
  })

const attempt = async (work: (picture: HTMLCanvasElement) => Promise<Outcome>): Promise<Outcome> => {
  try {
    const picture = await captureVolume3dSnapshot()
    if (!picture) return 'canceled'
    const isComplete = hiddenArrows.getState().length === 0
    const outcome = await work(picture)
    return outcome === 'saved' && !isComplete ? 'savedWithoutFaint' : outcome
  } catch (error) {
    console.error('The picture could not be exported:', error)
    return 'saveFailed'
  }
}

export const saveVolume3dSnapshot = (): Promise<Outcome> =>
  attempt(async (picture) => {
    const reply = await savePicture(picture, 'Orvelle_3d')
    return reply.ok ? 'saved' : 'canceled' in reply ? 'canceled' : 'saveFailed'
  })

export const copyVolume3dSnapshot = (): Promise<Outcome> =>
  attempt(async (picture) => ((await copyPicture(picture)).ok ? 'saved' : 'saveFailed'))
