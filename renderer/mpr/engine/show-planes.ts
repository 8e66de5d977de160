import { followRecovery, type SeriesVolume, type VoiRange } from '../../imaging/index.ts'
import { applyMprControls } from './controls.ts'
import './plane-tools.ts'
import { destroyMprViewports, MPR_VIEWPORT_IDS, setupMprViewports, type PlaneElements } from './planes.ts'

type ShownPlanes = {
  readonly elements: PlaneElements
  readonly volume: SeriesVolume
  /** Their window at first. */
  readonly range?: VoiRange
  readonly onReady: () => void
  readonly onFailed: (error: unknown) => void
}

/** Shows the planes, and once more whenever the graphics were lost. Answers the function that takes them down. */
export function showPlanes({ elements, volume, range, onReady, onFailed }: ShownPlanes): () => void {
  const show = async () => {
    try {
      if (!(await setupMprViewports(elements, volume, range))) return
      applyMprControls()
      onReady()
    } catch (error) {
      onFailed(error)
    }
  }
  void show()
  const unfollow = followRecovery(MPR_VIEWPORT_IDS.axial, () => void show())
  return () => {
    unfollow()
    destroyMprViewports(elements)
  }
}
