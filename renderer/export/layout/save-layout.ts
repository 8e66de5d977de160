/** Saves all cells of the grid as one picture, arranged as on screen. */
import { pixelEdgeOnScreen, sizeOnScreen } from '../../imaging/index.ts'
import { grid } from '../../session/index.ts'
import { i18n } from '../../ui/index.ts'
import { LAYOUTS, shownSlots, type Cell } from '../../viewer/index.ts'
import { encodePicture } from '../formats/encode-picture.ts'
import { fileFilter } from '../formats/file-format.ts'
import { IMAGE_FORMATS } from '../formats/image-formats.ts'
import { paramsFor, settledCell } from '../job/export-cells.ts'
import { isLost, showsImages } from '../job/exportable.ts'
import { ExportFailure } from '../job/export-failure.ts'
import type { ExportJob, SavedReply } from '../job/export-job.ts'
import { saveFile } from '../job/save-file.ts'
import { pictureSize } from '../picture/picture-size.ts'
import { takePicture } from '../picture/take-picture.ts'
import { gridRectangles, type Rectangle } from './grid-rectangles.ts'

const BACKGROUND = '#000'
const REMARK = '#8a949e'
const CELLS_LIMIT_MS = 10_000

/** Waits for all cells at the same time, so that several that never show an image take no longer than one. */
async function settledCells(slots: readonly number[], signal: AbortSignal): Promise<readonly (Cell | undefined)[]> {
  const cellIn = (slot: number) => grid.getState().cells[slot] ?? null
  // Cells with documents or videos stay empty in the picture.
  const wanted = slots.map((slot) => {
    const cell = cellIn(slot)
    return cell !== null && showsImages(cell)
  })
  if (!wanted.includes(true)) throw new ExportFailure('noSlices')
  const until = AbortSignal.any([signal, AbortSignal.timeout(CELLS_LIMIT_MS)])
  const cells = await Promise.all(slots.map((slot, at) => (wanted[at] ? settledCell(() => cellIn(slot), until) : undefined)))
  signal.throwIfAborted()
  if (cells.some((cell, at) => !cell && wanted[at] && !isLost(cellIn(slots[at]!)))) throw new ExportFailure('layoutSnapshotNotReady')
  if (!cells.some(Boolean)) throw new ExportFailure('captureViewportFailed')
  return cells
}

/**
 * The size on screen of the smallest image pixel of all cells. At the images' own resolution it decides how large the
 * picture becomes, so that no image loses detail.
 */
function finestPixelEdge(cells: readonly (Cell | undefined)[]): number | undefined {
  const edges = cells.flatMap((cell) => (cell && pixelEdgeOnScreen(cell.viewportId)) ?? [])
  return edges.length > 0 ? Math.min(...edges) : undefined
}

/** Says in the middle of a cell why the picture shows nothing there. */
function writeRemark(context: CanvasRenderingContext2D, remark: string, { left, top, width, height }: Rectangle): void {
  context.fillStyle = REMARK
  context.font = `${Math.max(10, Math.round(width / 40))}px system-ui, sans-serif`
  context.textAlign = 'center'
  context.fillText(remark, left + width / 2, top + height / 2, width)
}

export async function saveLayout({ settings, signal, report }: ExportJob): Promise<SavedReply> {
  const { layoutPreset } = grid.getState()
  const { columns } = LAYOUTS[layoutPreset]
  const slots = shownSlots(grid.getState())
  const total = slots.length
  // The progress dialog has the button to cancel, and the images may take long to come.
  report({ current: 0, total, label: (t) => t('exportProgress.layoutSnapshot') })
  const cells = await settledCells(slots, signal)

  const sizes = cells.map((cell) => cell && sizeOnScreen(cell.viewportId))
  const onScreen = gridRectangles(sizes, columns, 1)
  const { scale } = pictureSize({ ...onScreen, pixelEdge: finestPixelEdge(cells) }, settings.resolution)
  const layout = gridRectangles(sizes, columns, scale)
  const canvas = document.createElement('canvas')
  canvas.width = layout.width
  canvas.height = layout.height
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new ExportFailure('captureViewportFailed')
  context.fillStyle = BACKGROUND
  context.fillRect(0, 0, layout.width, layout.height)

  for (const [at, cell] of cells.entries()) {
    signal.throwIfAborted()
    const unseen = cell ? null : grid.getState().cells[slots[at]!]
    if (unseen) writeRemark(context, i18n.t(isLost(unseen) ? 'viewer:viewport.failedLoad' : 'exportModal.leftOut'), layout.cells[at]!)
    if (cell) {
      const { left, top, width, height } = layout.cells[at]!
      const picture = await takePicture(paramsFor(cell, settings), { width, height, scale })
      if (!picture) throw new ExportFailure('captureViewportFailed')
      context.putImageData(picture, left, top)
    }
    const current = at + 1
    report({ current, total, label: (t) => t('exportProgress.layoutSnapshotStep', { current, total }) })
  }
  const image = await encodePicture(context.getImageData(0, 0, layout.width, layout.height), settings)
  signal.throwIfAborted()
  if (!image) throw new ExportFailure('captureViewportFailed')
  const date = new Date().toISOString().slice(0, 10)
  const format = IMAGE_FORMATS[settings.imageFormat]
  const name = `Orvelle_layout_${layoutPreset}_${date}.${format.extensions[0]}`
  return saveFile(image, name, fileFilter(format), signal)
}
