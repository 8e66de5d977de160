/** Enlarges what lies under the pointer. */
import { getEnabledElement } from '@cornerstonejs/core'
import type { Point } from '#shared/geometry/view-place.ts'
import { drawImage } from '../picture/image-picture.ts'

const SIDE_PX = 240
const ZOOM = 3
const ABOVE_FINGER_PX = 40

/** Without a rim, what is enlarged would pass for a part of the image. */
const GLASS = 'border-radius: 50%; overflow: hidden; outline: 2px solid var(--image-text-muted); box-shadow: 0 4px 24px #000;'

type Loupe = { move(place: Point): void; end(): void }

/** A finger would hide the glass beneath it. */
function aboveFinger(view: HTMLElement, [x, y]: Point): Point {
  return [Math.max(0, Math.min(view.clientWidth - SIDE_PX, x - SIDE_PX / 2)), Math.max(0, y - ABOVE_FINGER_PX - SIDE_PX)]
}

/**
 * `view` is the element of a viewport. Positions are in px from its upper left corner. The image is drawn anew under the glass, since
 * it may have more detail than the screen shows.
 */
export function showLoupe(view: HTMLDivElement, start: Point, isByFinger = false): Loupe {
  const { viewportId } = getEnabledElement(view)!
  const side = Math.round(SIDE_PX * window.devicePixelRatio)
  const glass = document.createElement('canvas')
  glass.width = glass.height = side
  glass.className = 'loupe'
  glass.style.cssText = `position: absolute; top: 0; left: 0; width: ${SIDE_PX}px; height: ${SIDE_PX}px; pointer-events: none; ${GLASS}`
  const context = glass.getContext('2d')!
  view.append(glass)
  const loupe: Loupe = {
    move([x, y]) {
      const picture = drawImage(viewportId, { width: side, height: side, scale: ZOOM, middle: [x, y] })
      if (picture) context.drawImage(picture.canvas, 0, 0)
      const [left, top] = isByFinger ? aboveFinger(view, [x, y]) : [x - SIDE_PX / 2, y - SIDE_PX / 2]
      glass.style.translate = `${left}px ${top}px`
    },
    end: () => glass.remove(),
  }
  loupe.move(start)
  return loupe
}
