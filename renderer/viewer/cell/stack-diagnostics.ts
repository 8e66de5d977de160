/** Lets scripts that drive the window from outside see what each cell holds. Off, unless the page's storage has the switch. */
import { stackView } from '../../imaging/index.ts'
import { isMarked } from '../../ui/index.ts'
import { loadedFiles } from '../loading/fill-stack.ts'
import type { SeriesLoad } from '../loading/series-load.ts'
import type { LiveImage } from '../state/cell-state.ts'
import type { Live } from '../state/live.ts'

const SWITCH_KEY = 'orvelle.e2eDiagnostics'

export const areDiagnosticsOn = (): boolean => isMarked(SWITCH_KEY)

type StackReading = {
  readonly viewportId: string
  /** How many images the series has. */
  readonly stackRef: number
  /** How many images the viewport has. It is 0 if there is none, and -1 if it cannot tell. */
  readonly imageIds: number
  readonly sliceTotal: number
  readonly loaded: number
  readonly phase: SeriesLoad['phase']
  readonly elementW: number
  readonly elementH: number
  /** The size of the canvas in its own pixels, or -1 without one. */
  readonly canvasW: number
  readonly canvasH: number
}

declare global {
  // oxlint-disable no-var
  var __orvelleStackDiag: Map<string, () => StackReading> | undefined
  var __orvelleReadStackDiag: (() => StackReading[]) | undefined
  // oxlint-enable no-var
}

type ReadCell = { readonly viewportId: string; readonly image: Live<LiveImage>; readonly loader: { readonly state: Live<SeriesLoad> } }

function countImages(viewportId: string): number {
  try {
    return stackView(viewportId)?.imageIds().length ?? 0
  } catch {
    return -1
  }
}

/** Answers the function that removes the cell's reader again. */
export function offerReading(element: HTMLElement, { viewportId, image, loader }: ReadCell): () => void {
  if (!areDiagnosticsOn()) return () => {}
  const readers = (globalThis.__orvelleStackDiag ??= new Map<string, () => StackReading>())
  globalThis.__orvelleReadStackDiag ??= () => [...readers.values()].map((read) => read())
  const read = (): StackReading => {
    const load = loader.state.getState()
    const canvas = element.querySelector('canvas')
    return {
      viewportId,
      stackRef: load.frames.length,
      imageIds: countImages(viewportId),
      sliceTotal: image.getState().sliceTotal,
      loaded: loadedFiles(load).loaded,
      phase: load.phase,
      elementW: element.clientWidth,
      elementH: element.clientHeight,
      canvasW: canvas?.width ?? -1,
      canvasH: canvas?.height ?? -1,
    }
  }
  readers.set(viewportId, read)
  return () => {
    // The next cell of this slot may have come already.
    if (readers.get(viewportId) === read) readers.delete(viewportId)
  }
}
