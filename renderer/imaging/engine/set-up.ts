import { init as initCore, metaData as coreMetadata } from '@cornerstonejs/core'
import { metaData, registerDefaultProviders } from '@cornerstonejs/metadata'
import { init as initTools } from '@cornerstonejs/tools'
import { log as headerLog } from 'dcmjs'
import { warmUpDecoding } from '../decoding/decode-pool.ts'
import { installWebglRecovery } from './context-recovery.ts'
import { tellFrameIdsToToolkit } from '../files/image-ids.ts'
import { registerFileImageLoader } from '../files/image-loader.ts'
import { keepPalettesFromToolkit } from '../headers/image-header.ts'
import { registerImagePlane } from '../headers/image-plane.ts'
import { registerUltrasoundCalibration } from '../headers/ultrasound-calibration.ts'
import { showGreyTables } from '../stack/grey-tables.ts'

/** Built badly, the page holds two registries, and images find nothing of their headers. */
function assertSingleMetadataStore(): void {
  if (coreMetadata.get !== metaData.get) {
    throw new Error('Dev module graph split: the toolkit holds two metadata registries')
  }
}

/** What reading and decoding images needs, once for the page. It takes no time, and the first image needs no more. */
export function prepareReading(): void {
  assertSingleMetadataStore()
  registerDefaultProviders()
  // Many scanners bend the rules of the header; a line for each such attribute of each file slows reading down.
  for (const log of [headerLog, headerLog.getLogger('validation.dcmjs')]) log.setLevel('silent', false)
  registerFileImageLoader()
  warmUpDecoding()
  registerImagePlane()
  tellFrameIdsToToolkit()
  keepPalettesFromToolkit()
  registerUltrasoundCalibration()
}

function setUp(): void {
  // One graphics context serves all cells; the toolkit would otherwise open seven.
  initCore({ rendering: { webGlContextCount: 1 } } as Parameters<typeof initCore>[0])
  initTools()
  showGreyTables()
  installWebglRecovery((message) => console.warn(`[webgl-recovery] ${message}`))
}

let pending: Promise<void> | undefined

/**
 * Prepares the toolkit for drawing, once for the page; a failed attempt may be repeated. Trying out the graphics holds the
 * page up for as long as some images take to appear.
 */
export function ensureImagingInitialized(): Promise<void> {
  pending ??= Promise.resolve()
    .then(setUp)
    .catch((error: unknown) => {
      pending = undefined
      throw error
    })
  return pending
}
