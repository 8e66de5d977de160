import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { addPictureLayer, drawSvg, followPictures, getEnabledViewport, placeTextsOf, redrawAnnotations } from '../../imaging/index.ts'
import { BRUSH_SIZE_STEP_MM } from '../../lesions/index.ts'
import { endAll, useKeys } from '../../ui/index.ts'
import { useLesions, useMeasuredCell, usePen } from '../measured/use-measured-cell.ts'
import styles from './draw.module.css'
import { followGhosts } from './ghosts.ts'
import { followHand, type HandOnImage } from './follow-hand.ts'
import { createLesionPicture, type LesionPicture } from './lesion-picture.ts'
import { outlineFill } from './lesion-shapes.ts'
import { changeHand, layPenDown } from './pen.ts'

export type LesionLayerProps = {
  /**
   * True while the panel for measuring is open. Only then can lesions be changed, and slices that were filled in are
   * shown.
   */
  readonly isOpen: boolean
  /**
   * Saved lesions to show beside those of the cell. The image is drawn anew for each new array, so pass the same one
   * while nothing has changed.
   */
  readonly saved: readonly VolumeResultRecord[]
}

/**
 * Shows the lesions on the image of a cell and lets the user draw them. Finds the image itself, so it may stand
 * anywhere in the cell.
 */
export function LesionLayer(props: LesionLayerProps) {
  const cell = useMeasuredCell()
  const element = useImageElement(cell.viewportId)
  const { isOpen } = props
  useEffect(() => (isOpen ? () => layPenDown(cell) : undefined), [cell, isOpen])
  useBrushKeys()
  return element && createPortal(<Drawings {...props} element={element} />, element)
}

/** The element in which the cell shows its image. It may change whenever the cell loads a series. */
export function useImageElement(viewportId: string): HTMLElement | undefined {
  const [element, setElement] = useState<HTMLElement>()
  useLayoutEffect(() => {
    const note = () => setElement(getEnabledViewport(viewportId)?.element)
    note()
    return followPictures(viewportId, note)
  }, [viewportId])
  return element
}

function useBrushKeys(): void {
  const cell = useMeasuredCell()
  const mode = useLesions(({ hand }) => hand.mode)
  const paints = usePen() === 'outline' && mode === 'brush'
  const changeSize = (mm: number) => changeHand(cell, { brushMm: cell.lesions.getState().hand.brushMm + mm })
  useKeys('cell', { smallerBrush: () => changeSize(-BRUSH_SIZE_STEP_MM), largerBrush: () => changeSize(BRUSH_SIZE_STEP_MM) }, paints)
}

function Drawings({ element, isOpen, saved }: LesionLayerProps & { readonly element: HTMLElement }) {
  const cell = useMeasuredCell()
  const layer = useRef<SVGSVGElement>(null)
  const shown = useRef<LesionPicture>(undefined)
  const showSaved = useEffectEvent(() => shown.current!.showSaved(saved))
  useLayoutEffect(() => {
    const { viewportId } = cell
    let hand: HandOnImage | undefined
    const picture = createLesionPicture(layer.current!, { cell, isOpen }, () => hand)
    shown.current = picture
    hand = isOpen ? followHand(cell, element, picture.draw) : undefined
    const stop = endAll([
      () => hand?.stop(),
      placeTextsOf(viewportId, { drawings: picture.drawings, isInPictures: true }),
      cell.lesions.subscribe(() => redrawAnnotations(viewportId)),
      followPictures(viewportId, picture.draw),
      cell.lesions.subscribe(picture.draw),
      cell.listed.subscribe(picture.draw),
      outlineFill.subscribe(picture.draw),
      followGhosts(cell, picture.refresh),
      addPictureLayer(viewportId, {
        above: 'drawings',
        take({ measurements }) {
          const svg = measurements ? picture.copy() : undefined
          return svg && ((context) => drawSvg(context, svg))
        },
      }),
    ])
    showSaved()
    return stop
  }, [cell, element, isOpen])
  // Not a part of the effect above, or a lesion that has just been saved would cut off what the user is drawing meanwhile.
  useLayoutEffect(() => shown.current!.showSaved(saved), [saved])
  return <svg ref={layer} data-qa="lesions" className={styles.layer} />
}
