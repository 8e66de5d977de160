/**
 * The last picture of a cell stays in view while its viewport is made anew: for another plane, another phase of the
 * series, or after lost graphics. Without it each of these would begin with a black moment.
 */
import { cellView } from '../../imaging/index.ts'
import styles from './still-picture.module.css'

type StillPicture = {
  /** Covers the element with a picture of what its viewport is about to show. */
  show(element: HTMLElement, picture: HTMLCanvasElement): void
  /** Covers the element with what it shows. An element that shows nothing yet may already be covered. */
  hold(element: HTMLElement): void
  isHeld(): boolean
  /** Uncovers it once the viewport has drawn, or should have. */
  letGo(): Promise<void>
  /** Uncovers it at once: there will be no picture. */
  drop(): void
  /** Covers the element with what the viewport last showed, when that was of the same series. Answers what to do when it goes. */
  takeOver(element: HTMLElement): () => void
}

/** All phases of a series have one picture to hand on. */
type Left = { readonly series: string; readonly picture: HTMLElement }

/** Without graphics the viewport never draws. Then nothing is better than a picture that looks alive. */
const LIMIT_MS = 5000

const leftByViewport = new Map<string, Left>()

function coverOf(picture: HTMLCanvasElement): HTMLElement {
  const cover = document.createElement('div')
  cover.className = styles.still!
  cover.dataset.qa = 'still-picture'
  cover.append(picture)
  return cover
}

/** As large as the element, the image in its very middle, where the toolkit draws it too: the browser would move it by half a pixel. */
function fittedInto(element: HTMLElement, image: HTMLCanvasElement): HTMLCanvasElement {
  const picture = document.createElement('canvas')
  // Where a px is no whole number of pixels, the element's own sizes are rounded already.
  const { width: elementWidth, height: elementHeight } = element.getBoundingClientRect()
  picture.width = Math.round(elementWidth * devicePixelRatio)
  picture.height = Math.round(elementHeight * devicePixelRatio)
  const scale = Math.min(picture.width / image.width, picture.height / image.height)
  const [width, height] = [image.width * scale, image.height * scale]
  picture.getContext('2d')?.drawImage(image, (picture.width - width) / 2, (picture.height - height) / 2, width, height)
  return picture
}

/** The image, and the scale that lies on it. */
function copyOf(element: HTMLElement): HTMLElement | undefined {
  const shown = element.querySelector('canvas')
  if (!shown?.width || !shown.height) return undefined
  const picture = document.createElement('canvas')
  picture.width = shown.width
  picture.height = shown.height
  picture.getContext('2d')?.drawImage(shown, 0, 0)
  const copy = coverOf(picture)
  const drawings = element.querySelector('.svg-layer')
  if (drawings) copy.append(drawings.cloneNode(true))
  return copy
}

export function createStillPicture(viewportId: string, series: string): StillPicture {
  let cover: HTMLElement | undefined
  let hasDrawn = false

  const coverWith = (element: HTMLElement, picture: HTMLElement) => {
    cover?.remove()
    cover = picture
    // Beside it: what the toolkit puts into the element would lie on top.
    element.after(picture)
  }
  const drop = () => {
    cover?.remove()
    cover = undefined
  }
  return {
    show: (element, picture) => coverWith(element, coverOf(fittedInto(element, picture))),
    hold(element) {
      const picture = hasDrawn && !cover ? copyOf(element) : undefined
      if (picture) coverWith(element, picture)
    },
    isHeld: () => cover !== undefined,
    async letGo() {
      const covering = cover
      await Promise.race([cellView(viewportId)?.draw(), new Promise((resolve) => setTimeout(resolve, LIMIT_MS))])
      hasDrawn = true
      if (cover === covering) drop()
    },
    drop,
    takeOver(element) {
      const left = leftByViewport.get(viewportId)
      leftByViewport.delete(viewportId)
      if (left?.series === series) coverWith(element, left.picture)
      return () => {
        // A cell that has not drawn yet leaves the picture from before as the last one.
        const picture = cover ?? (hasDrawn ? copyOf(element) : undefined)
        if (picture) leftByViewport.set(viewportId, { series, picture })
        cover = undefined
        hasDrawn = false
      }
    },
  }
}
