/** Finds the cells to export and describes what they show. */
import { flushSync } from 'react-dom'
import { USUAL_FPS, type ExportSettings } from '#shared/windows/export-settings.ts'
import { cellView, headerOfImage, type Plane } from '../../imaging/index.ts'
import { activeCell, grid } from '../../session/index.ts'
import { patientTextsOf, presentationChoice, statedFpsOf, type Cell } from '../../viewer/index.ts'
import { buildCaptureParams, type CaptureParams } from './capture-params.ts'

/** Nobody waits longer for an image to copy or to save before he tries again. */
export const READY_LIMIT_MS = 4000

/** Waits until the cell shows the picture that was asked for last. Answers undefined if that does not come. */
export async function settledCell(find: () => Cell | null, until: AbortSignal): Promise<Cell | undefined> {
  for (let cell = find(); cell; cell = find()) {
    const isSettled = (await cell.settled(until)) !== undefined
    // A cell is replaced while it loads when its series turns out to have several phases.
    if (find() === cell) return isSettled ? cell : undefined
  }
  return undefined
}

export const settledActiveCell = (until: AbortSignal) => settledCell(() => activeCell(grid.getState()), until)

/** The plane on screen, if it was rebuilt from the series. */
export const planeOf = ({ viewportId, reformat }: Pick<Cell, 'viewportId' | 'reformat'>): Plane | undefined =>
  (cellView(viewportId)?.isRebuilt && reformat.state.getState().plane) || undefined

/** Describes the slice that is on screen, which may also belong to a rebuilt plane. */
export function paramsFor(cell: Cell, settings: ExportSettings, about = cell.image.getState()): CaptureParams {
  const { viewportId, listed } = cell
  const { shown, total } = cellView(viewportId)?.slice() ?? { shown: 0, total: 0 }
  const onScreen = { ...about, sliceIndex: shown, sliceTotal: total }
  return buildCaptureParams({ viewportId, patient: patientTextsOf(listed.getState()), image: onScreen, plane: planeOf(cell) }, settings)
}

/** How many images per second a film of the cell has unless the user wants another rate: as many as the file on screen asks for, if it does. */
export const fpsFor = ({ viewportId }: Cell): number => statedFpsOf(headerOfImage(cellView(viewportId)?.imageId() ?? '')) ?? USUAL_FPS

/**
 * Keeps a saved presentation for the whole export. A cell drops its presentation at the first image that it does not
 * apply to, and an export shows every image. Answers a function that applies the presentation again.
 */
export function keepPresentation(): () => void {
  const choice = presentationChoice.getState()
  // The marks of the presentation must be in the page before the next picture is taken.
  return () => flushSync(() => presentationChoice.setState(choice))
}
