import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useStore } from 'zustand'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { addPictureLayer, drawSvg, followPictures, getEnabledViewport } from '../../imaging/index.ts'
import { DEFAULT_TOOL, type ToolId } from '../../tools/index.ts'
import { useKeys } from '../../ui/index.ts'
import { cellLesions, changeHand } from '../lesions/cell-lesions.ts'
import { BRUSH_SIZE_STEP_MM } from '../lesions/lesion-limits.ts'
import styles from './draw.module.css'
import { followGhosts } from './ghosts.ts'
import { followHand, type HandOnImage } from './hand.ts'
import { createLesionPicture } from './lesion-picture.ts'
import { outlineFill } from './lesion-shapes.ts'

export type LesionLayerProps = {
  readonly viewportId: string
  /** While the panel is, lesions can be drawn and changed, and the slices between outlines show what is filled in. */
  readonly isOpen: boolean
  /** Saved lesions to show beside those of the cell. Keep the list while it is the same. */
  readonly saved?: readonly VolumeResultRecord[]
  readonly activeTool: ToolId
  readonly selectTool: (tool: ToolId) => void
}

const NOTHING_SAVED: readonly VolumeResultRecord[] = []

/** All that is drawn of lesions on the image of a cell, and the hand that draws it. It may stand anywhere in the cell. */
export function LesionLayer({ viewportId, isOpen, saved = NOTHING_SAVED, activeTool, selectTool }: LesionLayerProps) {
  const element = useImageElement(viewportId)
  useHandAsTool(viewportId, isOpen, activeTool, selectTool)
  useBrushKeys(viewportId)
  return element && createPortal(<Drawings viewportId={viewportId} element={element} isOpen={isOpen} saved={saved} />, element)
}

/** Where the cell's picture is. It may be another element with each load. */
export function useImageElement(viewportId: string): HTMLElement | undefined {
  const [element, setElement] = useState<HTMLElement>()
  useLayoutEffect(() => {
    const note = () => setElement(getEnabledViewport(viewportId)?.element)
    note()
    return followPictures(viewportId, note)
  }, [viewportId])
  return element
}

/** Whoever takes a tool from the strip puts the pen down, and whoever takes the pen puts the tool down. */
function useHandAsTool(viewportId: string, isOpen: boolean, activeTool: ToolId, selectTool: (tool: ToolId) => void): void {
  const cell = cellLesions(viewportId)
  const draws = useStore(cell, ({ hand }) => hand.draws !== null)
  const isLesionTool = activeTool === 'lesion'
  const takeTool = useEffectEvent((isDrawing: boolean) => {
    if (isDrawing !== isLesionTool) selectTool(isDrawing ? 'lesion' : DEFAULT_TOOL)
  })
  useEffect(() => takeTool(draws), [draws])
  useEffect(() => {
    if (!isLesionTool || !isOpen) changeHand(cell, { draws: null })
  }, [cell, isLesionTool, isOpen])
  // A cell that comes back begins with its usual tool.
  useEffect(() => () => changeHand(cell, { draws: null }), [cell])
}

function useBrushKeys(viewportId: string): void {
  const cell = cellLesions(viewportId)
  const paints = useStore(cell, ({ hand }) => hand.draws === 'outline' && hand.mode === 'brush')
  const changeSize = (mm: number) => changeHand(cell, { brushMm: cell.getState().hand.brushMm + mm })
  useKeys('cell', { smallerBrush: () => changeSize(-BRUSH_SIZE_STEP_MM), largerBrush: () => changeSize(BRUSH_SIZE_STEP_MM) }, paints)
}

type DrawingsProps = Required<Pick<LesionLayerProps, 'viewportId' | 'isOpen' | 'saved'>> & { readonly element: HTMLElement }

function Drawings({ viewportId, element, isOpen, saved }: DrawingsProps) {
  const layer = useRef<SVGSVGElement>(null)
  useLayoutEffect(() => {
    let hand: HandOnImage | undefined
    const picture = createLesionPicture(layer.current!, { viewportId, isOpen, saved }, () => hand)
    hand = isOpen ? followHand(viewportId, element, picture.draw) : undefined
    const stops = [
      followPictures(viewportId, picture.draw),
      cellLesions(viewportId).subscribe(picture.draw),
      outlineFill.subscribe(picture.draw),
      followGhosts(viewportId, picture.refresh),
      addPictureLayer(viewportId, {
        above: 'drawings',
        take({ measurements }) {
          const svg = measurements ? picture.copy() : undefined
          return svg && ((context) => drawSvg(context, svg))
        },
      }),
    ]
    picture.draw()
    return () => {
      hand?.stop()
      stops.forEach((stop) => stop())
    }
  }, [viewportId, element, isOpen, saved])
  return <svg ref={layer} data-qa="lesions" className={styles.layer} />
}
