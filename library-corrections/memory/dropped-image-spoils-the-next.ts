import type { Correction } from '../correction.ts'

/**
 * An image may be dropped while it is still loading, and then be asked for again. When the first load ends, the toolkit
 * takes it for the second one: its size is counted and never given back, so that the memory seems full after a while, and
 * its failure drops the second image.
 */
export const droppedImageSpoilsTheNext: Correction = {
  '@cornerstonejs/core/dist/esm/cache/cache.js': [
    ['if (!this._imageCache.has(imageId)) {', 'if (this._imageCache.get(imageId) !== cachedImage) {'],
    [
      'log.debug(`Error caching image ${imageId}:`, error);\n            this._imageCache.delete(imageId);',
      'log.debug(`Error caching image ${imageId}:`, error);\n            if (this._imageCache.get(imageId) === cachedImage) this._imageCache.delete(imageId);',
    ],
  ],
}
