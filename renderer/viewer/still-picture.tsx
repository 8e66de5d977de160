/**
 * Another phase of a series is another component in the cell. Until its first image is drawn, the last picture of the
 * phase before stays on screen, so that the phases follow each other without a black moment.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { parentSeriesUid } from '#shared/series-queries.ts'
import { drawViewport } from '../imaging/index.ts'
import type { LiveImage } from './live-image.ts'
import type { StackCell } from './stack-cell.ts'
import styles from './still-picture.module.css'

type Still = { readonly series: string; readonly picture: readonly Node[]; readonly image: LiveImage }

const stills = new Map<string, Still>()

/** The image, and the scale that lies on it. */
function pictureOf(element: HTMLElement): readonly Node[] | undefined {
  const shown = element.querySelector('canvas')
  if (!shown?.width || !shown.height) return undefined
  const copy = document.createElement('canvas')
  copy.width = shown.width
  copy.height = shown.height
  copy.getContext('2d')?.drawImage(shown, 0, 0)
  const drawings = element.querySelector('.svg-layer')?.cloneNode(true)
  return drawings ? [copy, drawings] : [copy]
}

export type StillPictureProps = {
  readonly cell: StackCell
  readonly seriesInstanceUID: string
  /** The canvas host. */
  readonly element: HTMLElement | null
  readonly isReady: boolean
}

export function StillPicture({ cell, seriesInstanceUID, element, isReady }: StillPictureProps) {
  const series = parentSeriesUid(seriesInstanceUID)
  const place = useRef<HTMLDivElement>(null)
  const [isNeeded, setNeeded] = useState(true)

  useLayoutEffect(() => {
    const still = stills.get(cell.viewportId)
    if (still?.series !== series) return
    place.current?.replaceChildren(...still.picture)
    cell.resume(still.image)
  }, [cell, series])

  useLayoutEffect(() => {
    // Until this cell has drawn, the picture from before is still the last one.
    if (!element || isNeeded) return
    return () => {
      const picture = pictureOf(element)
      if (picture) stills.set(cell.viewportId, { series, picture, image: cell.image.getState() })
    }
  }, [element, isNeeded, cell, series])

  useEffect(() => {
    if (isReady) void drawViewport(cell.viewportId).then(() => setNeeded(false))
  }, [cell, isReady])

  return isNeeded ? <div ref={place} className={styles.still} /> : null
}
