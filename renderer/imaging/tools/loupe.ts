/** Enlarges what lies under the pointer, on rebuilt planes too. The toolkit's own loupe only works on acquired images. */
import type { Point } from '#shared/geometry/view-place.ts'

const SIDE_PX = 240
const ZOOM = 3

/** Without a rim, what is enlarged would pass for a part of the image. */
export const GLASS = 'border-radius: 50%; overflow: hidden; outline: 2px solid var(--image-text-muted); box-shadow: 0 4px 24px #000;'

type Loupe = { move(place: Point): void; end(): void }

/** `view` is the element that holds the picture. Positions are in px from its upper left corner. */
export function showLoupe(view: HTMLElement, start: Point): Loupe {
  const scale = window.devicePixelRatio
  const glass = document.createElement('canvas')
  glass.width = glass.height = SIDE_PX * scale
  glass.className = 'loupe'
  glass.style.cssText = `position: absolute; top: 0; left: 0; width: ${SIDE_PX}px; height: ${SIDE_PX}px; pointer-events: none; ${GLASS}`
  const context = glass.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  const picture = view.querySelector('canvas')!
  view.append(glass)
  const loupe: Loupe = {
    move([x, y]) {
      const side = (SIDE_PX * scale) / ZOOM
      context.fillRect(0, 0, glass.width, glass.height)
      context.drawImage(picture, x * scale - side / 2, y * scale - side / 2, side, side, 0, 0, glass.width, glass.height)
      glass.style.translate = `${x - SIDE_PX / 2}px ${y - SIDE_PX / 2}px`
    },
    end: () => glass.remove(),
  }
  loupe.move(start)
  return loupe
}
