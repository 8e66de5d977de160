/**
 * Covers a cell with a still picture while its viewport is being made anew. This happens for another plane, for another phase
 * of the series and after the graphics were lost. Without the picture the cell would be black for a moment.
 */
import { cellView } from '../../imaging/index.ts'
import { pause } from '../../ui/index.ts'
import styles from './still-picture.module.css'

type StillPicture = {
  /** Covers the element with a picture of what its viewport is about to show. */
  show(element: HTMLElement, picture: HTMLCanvasElement): void
  /** Covers the element with a copy of what it shows. If it shows nothing yet, an earlier cover stays until the next call of `letGo`. */
  hold(element: HTMLElement): void
  isHeld(): boolean
  /** Removes the cover once the viewport has drawn, or has had enough time to. */
  letGo(): Promise<void>
  /** Settles once a cover that is about to be removed is gone. */
  gone(): Promise<void>
  /** Removes the cover at once, because the viewport will show nothing. */
  drop(): void
  /** Covers a new element with what the last one showed. Answers a function to call when the element is removed. */
  takeOver(element: HTMLElement): () => void
}

/**
 * What a cell showed when its element was removed. The phases of a series hand it on from one to the next. Nobody else gets it, since
 * the next patient's series may have the same UID.
 */
export type LeftPicture = { picture?: HTMLElement | undefined }

/** Without graphics the viewport never draws. After this time the cover goes, since nobody must take it for a live image. */
const LIMIT_MS = 5000

function coverOf(picture: HTMLCanvasElement): HTMLElement {
  const cover = document.createElement('div')
  cover.className = styles.still!
  cover.dataset.qa = 'still-picture'
  cover.append(picture)
  return cover
}

/**
 * A picture as large as the element with the image exactly in its middle, where the toolkit will draw it. If the browser placed
 * the image instead, it could be off by half a pixel and seem to jump.
 */
function fittedInto(element: HTMLElement, image: HTMLCanvasElement): HTMLCanvasElement {
  const picture = document.createElement('canvas')
  // `clientWidth` and `clientHeight` are rounded, which is too coarse on displays with a fractional scale.
  const { width: elementWidth, height: elementHeight } = element.getBoundingClientRect()
  picture.width = Math.round(elementWidth * devicePixelRatio)
  picture.height = Math.round(elementHeight * devicePixelRatio)
  const scale = Math.min(picture.width / image.width, picture.height / image.height)
  const [width, height] = [image.width * scale, image.height * scale]
  picture.getContext('2d')?.drawImage(image, (picture.width - width) / 2, (picture.height - height) / 2, width, height)
  return picture
}

/** A copy of the image and of the drawings on it. */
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

/** `onGone` is called each time that the user sees the viewport itself again. */
export function createStillPicture(viewportId: string, left: LeftPicture, onGone: () => void): StillPicture {
  let cover: HTMLElement | undefined
  let hasDrawn = false
  let going = Promise.resolve()
  /** Counts what the cover is needed for. A viewport that has been replaced meanwhile must not remove the cover of the next. */
  let need = 0

  const coverWith = (element: HTMLElement, picture: HTMLElement) => {
    cover?.remove()
    cover = picture
    // The cover stands after the element and not in it, because the toolkit's own parts would lie on top of it there.
    element.after(picture)
  }
  const drop = () => {
    cover?.remove()
    cover = undefined
    onGone()
  }
  async function letGo(): Promise<void> {
    const own = ++need
    await Promise.race([cellView(viewportId)?.draw(), pause(LIMIT_MS)])
    if (own !== need) return
    hasDrawn = true
    drop()
  }
  return {
    show: (element, picture) => coverWith(element, coverOf(fittedInto(element, picture))),
    hold(element) {
      need++
      const picture = hasDrawn && !cover ? copyOf(element) : undefined
      if (picture) coverWith(element, picture)
    },
    isHeld: () => cover !== undefined,
    letGo: () => (going = letGo()),
    gone: () => going,
    drop,
    takeOver(element) {
      if (left.picture) coverWith(element, left.picture)
      left.picture = undefined
      return () => {
        need++
        // If the cell has not drawn yet, its cover is handed on.
        left.picture = cover ?? (hasDrawn ? copyOf(element) : undefined)
        cover = undefined
        hasDrawn = false
      }
    },
  }
}
