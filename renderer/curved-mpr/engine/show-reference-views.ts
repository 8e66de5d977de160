/** The volume seen from the front and from the side: where the centre line is drawn, and where its cross-section lies. */
import {
  attachViewportTools, bindTools, cellView, disableStackViewportIfBound, followPictures, followRecovery, followViewport, sameRange,
  type MouseInput, type VoiRange,
} from '../../imaging/index.ts'
import { TOOLS } from '../../tools/index.ts'
import { endAll } from '../../ui/index.ts'
import { showVolumeInPlanes } from '../../volume-window/index.ts'
import type { CprWindowLevel } from '../reformat/raster.ts'
import { DRAW_PLANES, viewSettings } from '../state/view-settings.ts'
import {
  beginCameras, CURVED_MPR_VIEWPORT_IDS, drawReference, endCameras, noteCamera, notePicture, referenceViewport, type ReferenceContent,
} from './reference-cameras.ts'

const rangeOf = ({ center, width }: CprWindowLevel): VoiRange => ({ lower: center - width / 2, upper: center + width / 2 })

function applyWindow(windowLevel: CprWindowLevel): void {
  const range = rangeOf(windowLevel)
  for (const plane of DRAW_PLANES) {
    const viewport = referenceViewport(plane)
    if (!viewport || sameRange(viewport.getProperties()?.voiRange, range)) continue
    viewport.setProperties({ voiRange: { ...range } }, undefined, true)
    drawReference(plane)
  }
}

/**
 * The left button is not given to the toolkit: curved-mpr-reference-viewport.tsx handles it. The right one changes the window of
 * this view alone, until the window of all images is set anew.
 */
const BINDINGS = new Map<string, readonly MouseInput[]>([
  [TOOLS.scroll.toolkit, ['wheel']], [TOOLS.windowLevel.toolkit, ['right']], [TOOLS.pan.toolkit, ['middle']],
])

/** Sets up the reference views. Answers false if they were closed meanwhile. */
async function setupCurvedMprViewports({ elements, volume }: ReferenceContent): Promise<boolean> {
  const views = DRAW_PLANES.map((plane) => ({ plane, element: elements[plane], viewportId: CURVED_MPR_VIEWPORT_IDS[plane] }))
  if (!(await showVolumeInPlanes(views, volume))) return false
  for (const { viewportId } of views) {
    attachViewportTools(viewportId)
    bindTools(viewportId, BINDINGS)
    // A viewport for volumes does not know whether the images are stored inverted (MONOCHROME1); this shows them as
    // they are meant.
    cellView(viewportId)?.present({ inverted: false })
  }
  return true
}

type ReferenceViews = ReferenceContent & { readonly onFailed: (error: unknown) => void }

/** Shows both views, and shows them again after the graphics were lost. Answers the function that closes them. */
export function showReferenceViews({ elements, volume, onFailed }: ReferenceViews): () => void {
  let unfollowViews = () => {}
  const follow = () => endAll(DRAW_PLANES.flatMap((plane) => [
    followViewport(elements[plane], CURVED_MPR_VIEWPORT_IDS[plane], { onCamera: () => noteCamera(plane) }),
    followPictures(CURVED_MPR_VIEWPORT_IDS[plane], () => notePicture(plane)),
  ]))
  const show = async () => {
    unfollowViews()
    try {
      if (!(await setupCurvedMprViewports({ elements, volume }))) return
      applyWindow(viewSettings.getState().windowLevel)
      beginCameras({ elements, volume })
      unfollowViews = follow()
    } catch (error) {
      onFailed(error)
    }
  }
  void show()
  const unfollow = followRecovery(() => void show())
  const unfollowSettings = viewSettings.subscribe((now, before) => {
    if (now.windowLevel !== before.windowLevel) applyWindow(now.windowLevel)
    if (now.drawPlane !== before.drawPlane) drawReference(now.drawPlane)
  })
  return endAll([
    unfollow,
    unfollowSettings,
    () => unfollowViews(),
    endCameras,
    ...DRAW_PLANES.map((plane) => () => disableStackViewportIfBound(CURVED_MPR_VIEWPORT_IDS[plane], elements[plane])),
  ])
}
