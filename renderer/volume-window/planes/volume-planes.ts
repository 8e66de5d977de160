/** Shows planes through one volume, each in a view of its own. */
import {
  enablePlaneViewport, ensureImagingInitialized, getEnabledViewport, giveWay, putVolumeInPlane, untilVolumeDrawn, type Plane, type SeriesVolume,
} from '../../imaging/index.ts'

type PlaneView = { readonly element: HTMLDivElement; readonly viewportId: string; readonly plane: Plane }

/** Shows the volume in a view for each plane. Answers false if the views were closed meanwhile. Waits for the graphics if they are lost. */
export async function showVolumeInPlanes(views: readonly PlaneView[], { volumeId }: SeriesVolume): Promise<boolean> {
  await ensureImagingInitialized()
  if (!views.every(({ element }) => element.isConnected)) return false
  const viewports: ReturnType<typeof enablePlaneViewport>[] = []
  const areUp = () => viewports.every((viewport) => getEnabledViewport(viewport.id) === viewport)
  // Until all voxels are on the graphics card, the toolkit draws grey blocks. A view that is only transparent keeps the keyboard.
  const show = (areShown: boolean) => views.forEach(({ element }) => (element.style.opacity = areShown ? '' : '0'))
  show(false)
  // Whenever a viewport is added, the toolkit draws all others again. So all are added first, and only then get the volume.
  for (const { element, viewportId, plane } of views) {
    viewports.push(enablePlaneViewport(element, viewportId, plane))
    await giveWay()
    if (!areUp()) return false
  }
  for (const viewport of viewports) {
    await putVolumeInPlane(viewport, volumeId)
    await giveWay()
    if (!areUp()) return false
  }
  if (!(await untilVolumeDrawn(volumeId)) || !areUp()) return false
  // The window may have changed its size since the viewports were added.
  viewports[0]?.getRenderingEngine().resize(false, true)
  show(true)
  return true
}

/** Width divided by height. A hidden view has no size and counts as 1 by 1 pixel. */
export const aspectOf = ({ clientWidth, clientHeight }: HTMLElement): number => Math.max(1, clientWidth) / Math.max(1, clientHeight)
