/** Views that cut through one volume. Each cuts it along a plane of its own. */
import { enablePlaneViewport, getEnabledViewport, giveWay, putVolumeInPlane, untilVolumeDrawn, type Plane, type SeriesVolume } from '../../imaging/index.ts'

type PlaneView = { readonly element: HTMLDivElement; readonly viewportId: string; readonly plane: Plane }

/** Answers false where the views were taken down meanwhile. */
export async function showVolumeInPlanes(views: readonly PlaneView[], { volumeId }: SeriesVolume): Promise<boolean> {
  const viewports: ReturnType<typeof enablePlaneViewport>[] = []
  const areUp = () => viewports.every((viewport) => getEnabledViewport(viewport.id) === viewport)
  // The toolkit draws whatever there is again for each viewport that is added: the volume comes after them all.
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
  // The window may have got another size meanwhile.
  viewports[0]?.getRenderingEngine().resize(false, true)
  return true
}

/** Width by height. A view that is hidden has neither. */
export const aspectOf = ({ clientWidth, clientHeight }: HTMLElement): number => Math.max(1, clientWidth) / Math.max(1, clientHeight)
