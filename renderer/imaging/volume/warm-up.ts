/**
 * Draws a tiny picture out of sight before the user's first one: making the graphics context and its shaders takes
 * longer than reading and decoding a slice.
 */
import { cache, Enums, imageLoader, utilities, type Types } from '@cornerstonejs/core'
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import { NoGraphicsError } from '../engine/no-graphics-error.ts'
import { ensureImagingInitialized } from '../engine/set-up.ts'
import { setStackImages } from '../stack/stack-images.ts'
import { disableViewport, enabledViewportIds, enableStackViewport, waitFrames } from '../stack/viewports.ts'
import { enablePlaneViewport, putVolumeInPlane } from './reformat.ts'
import { dropVolume, putVolume } from './toolkit-volume.ts'

const SIDE = 2

const GRID: VolumeGrid = {
  columns: SIDE, rows: SIDE, slices: SIDE, origin: [0, 0, 0], spacing: [1, 1, 1], direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]],
}

/** Draws an image or a plane, whichever the window is to show first. Does nothing once something is being shown. */
export async function warmUpGraphics(kind: 'image' | 'plane'): Promise<void> {
  try {
    await ensureImagingInitialized()
  } catch (error) {
    // The user is told when there is an image to show. Reports and films need no graphics.
    if (error instanceof NoGraphicsError) return
    throw error
  }
  await waitFrames(1)
  if (enabledViewportIds().length > 0) return
  const name = 'warm-up'
  const imageId = `${name}:image`
  const element = document.createElement('div')
  // This is about the size of a cell, so that the drawing buffer of the context is made as well.
  element.style.cssText = 'position: fixed; left: -9999px; width: 1024px; height: 768px; visibility: hidden'
  document.body.append(element)
  try {
    utilities.genericMetadataProvider.add(imageId, {
      type: Enums.MetadataModules.GENERAL_SERIES,
      metadata: { modality: 'OT' },
    })
    imageLoader.createAndCacheLocalImage(imageId, {
      scalarData: new Int16Array(SIDE * SIDE),
      dimensions: [SIDE, SIDE],
      spacing: [1, 1],
      origin: [0, 0, 0],
      direction: [1, 0, 0, 0, 1, 0] as unknown as Types.Mat3,
      frameOfReferenceUID: name,
    })
    enableStackViewport(element, name)
    await waitFrames(1)
    await setStackImages(name, [imageId], 0)
    await waitFrames(2)
    if (kind === 'image') return
    putVolume({ volumeId: name, space: name, grid: GRID, type: 'Int16Array', like: imageId, seriesWay: [0, 0, SIDE] }, Array(SIDE).fill(imageId))
    const viewport = enablePlaneViewport(element, name, 'axial')
    await putVolumeInPlane(viewport, name)
    viewport.render()
    await waitFrames(2)
  } finally {
    disableViewport(name)
    dropVolume(name)
    if (cache.getImageLoadObject(imageId)) cache.removeImageLoadObject(imageId, { force: true })
    element.remove()
  }
}
