import { cache, Enums, eventTarget, getShouldUseCPURendering, init as initCore, metaData as coreMetadata } from '@cornerstonejs/core'
import { metaData, registerDefaultProviders } from '@cornerstonejs/metadata'
import { init as initTools } from '@cornerstonejs/tools'
import { log as headerLog } from 'dcmjs'
import { warmUpDecoding } from '../decoding/decode-pool.ts'
import { installWebglRecovery, untilGraphicsAreBack } from './context-recovery.ts'
import { NoGraphicsError } from './no-graphics-error.ts'
import { tellFrameIdsToToolkit } from '../files/image-ids.ts'
import { registerFileImageLoader } from '../files/image-loader.ts'
import { registerFrameHeaders } from '../headers/frame-header.ts'
import { keepPalettesFromToolkit } from '../headers/image-header.ts'
import { registerImagePlane } from '../headers/image-plane.ts'
import { registerUltrasoundCalibration } from '../headers/ultrasound-calibration.ts'
import { showGreyTables } from '../stack/grey-tables.ts'
import { enabledViewportIds, getStackViewport } from '../stack/viewports.ts'
import { spareSmallComputer } from '../voxels/image-room.ts'

/**
 * A faulty build can load the toolkit twice. Images would then find nothing of their headers, since these lie in the
 * other copy.
 */
function assertSingleMetadataStore(): void {
  if (coreMetadata.get !== metaData.get) {
    throw new Error('Dev module graph split: the toolkit holds two metadata registries')
  }
}

/** Prepares reading and decoding, once for the page. This takes hardly any time and is all that the first image needs. */
export function prepareReading(): void {
  assertSingleMetadataStore()
  registerDefaultProviders()
  // Many scanners break rules of the header, and a line in the log for each such attribute of each file would slow
  // reading down.
  for (const log of [headerLog, headerLog.getLogger('validation.dcmjs')]) log.setLevel('silent', false)
  spareSmallComputer()
  registerFileImageLoader()
  warmUpDecoding()
  registerFrameHeaders()
  registerImagePlane()
  tellFrameIdsToToolkit()
  keepPalettesFromToolkit()
  registerUltrasoundCalibration()
}

/** The cache drops the images that were not asked for the longest. One that a resting cell shows must not be among them. */
function keepShownImages(): void {
  eventTarget.addEventListener(Enums.Events.IMAGE_CACHE_IMAGE_ADDED, () => {
    for (const id of enabledViewportIds()) cache.getImage(getStackViewport(id)?.getCurrentImageId() ?? '')
  })
}

function setUp(): void {
  // One graphics context serves all cells. The toolkit would otherwise open seven.
  initCore({ rendering: { webGlContextCount: 1 } } as Parameters<typeof initCore>[0])
  // The toolkit would let the processor draw. That way knows nothing of our tables of greys, and the first picture would stay for ever.
  if (getShouldUseCPURendering()) throw new NoGraphicsError()
  initTools()
  showGreyTables()
  keepShownImages()
  installWebglRecovery((message) => console.warn(`[webgl-recovery] ${message}`))
}

let pending: Promise<void> | undefined

/**
 * Prepares the toolkit for drawing, once for the page. A failed attempt may be repeated. This tries out the graphics,
 * which holds the page up for as long as some images take to appear. While they are lost, it waits until they are back. Fails with
 * a `NoGraphicsError` where there are none.
 */
export function ensureImagingInitialized(): Promise<void> {
  pending ??= Promise.resolve()
    .then(setUp)
    .catch((error: unknown) => {
      pending = undefined
      throw error
    })
  return pending.then(untilGraphicsAreBack)
}
