import { dropHalfDrawn, followLoadFailures, followPictures, followRecovery, followViewport, stackView } from '../../imaging/index.ts'
import { calibrations, followDrawings, putDrawingsIntoPictures, setViewportKind, toolOf, type ToolId } from '../../tools/index.ts'
import { endAll } from '../../ui/index.ts'
import type { Cine } from '../cine/cine.ts'
import type { SeriesLoader } from '../loading/series-loader.ts'
import type { LiveImage } from '../state/cell-state.ts'
import type { Grid } from '../state/grid-layout.ts'
import { latestPerFrame } from '../state/latest-per-frame.ts'
import { noteCover } from '../state/covered-views.ts'
import { overlayPreferences } from '../state/overlay-preferences.ts'
import type { Live } from '../state/live.ts'
import type { CellLook } from './cell-look.ts'
import type { CellReformat } from './cell-reformat.ts'
import type { CellSaved } from './cell-saved.ts'
import type { CellTools } from './cell-tools.ts'
import { followSize } from './follow-size.ts'
import type { ImageNotes } from './image-notes.ts'
import { offerReading } from './stack-diagnostics.ts'

/** While one of these is chosen, the user changes the window. */
const WINDOW_TOOLS: ReadonlySet<ToolId> = new Set(['windowLevel', 'windowLevelRegion'])

type MountedCell = {
  readonly slot: number
  readonly viewportId: string
  readonly listed: Live<unknown>
  readonly grid: Live<Grid>
  readonly image: Live<LiveImage>
  readonly loader: SeriesLoader
  readonly look: CellLook
  readonly tools: Pick<CellTools, 'activeTool' | 'warns'>
  readonly reformat: CellReformat
  readonly cine: Cine
  readonly notes: ImageNotes
  readonly saved: CellSaved
  isReady(): boolean
  begin(): void
  noteDrawn(): void
  showScale(): void
  noteActs(isHandled: boolean): void
  noteUserMoved(): void
}

/** Hears each press, each key and each turn of the wheel before the tools and controls of the cell do. */
function followHands(frame: HTMLElement, onHandled: () => void): () => void {
  const end = new AbortController()
  for (const type of ['pointerdown', 'keydown', 'wheel']) frame.addEventListener(type, onHandled, { capture: true, passive: true, signal: end.signal })
  return () => end.abort()
}

/**
 * Whoever begins to draw stays at the image that he sees. One that he asked for before, and that is still being read, would come under his
 * hand and cut the drawing short.
 */
function stayToDraw(element: HTMLElement, { viewportId, tools, noteUserMoved }: MountedCell): () => void {
  const hear = ({ button }: PointerEvent) => {
    const view = stackView(viewportId)
    const { shown, aimed } = view?.slice() ?? {}
    if (shown === aimed || button !== 0 || toolOf(tools.activeTool.getState()).section === 'view') return
    void view!.showSlice(shown!)
    // Linked cells have waited for the other image.
    noteUserMoved()
  }
  element.addEventListener('pointerdown', hear, true)
  return () => element.removeEventListener('pointerdown', hear, true)
}

/** Makes a cell react to its viewport, its series and the window while it is on screen. Answers the function that ends it. */
export function followElement(element: HTMLDivElement, cell: MountedCell): () => void {
  const { slot, viewportId, grid, loader, look, tools, reformat, cine, notes, saved, isReady } = cell
  // The toolkit reports several changes of the camera for each image.
  const viewChange = latestPerFrame<void>(() => {
    if (!isReady() || reformat.isUnfinished()) return
    look.noteChange()
    reformat.noteView()
  })
  const isActive = () => grid.getState().activeSlot === slot
  const fitLayout = ({ layoutPreset }: Grid) => setViewportKind(viewportId, layoutPreset === '1x1' ? 'large' : 'small')
  fitLayout(grid.getState())
  return endAll([
    // While a clip plays, nobody else tells the loader that the cell is no longer at the image to which it was led.
    () => cine.state.getState().playing && stackView(viewportId) && loader.noteMoved(),
    followViewport(element, viewportId, {
      onImage(imageId) {
        // Before the first image is ready, only the loader changes images.
        if (!isReady()) return
        saved.update()
        look.noteImage(imageId)
        // While cine plays, only the slice number changes. All else waits for the slice at which it stops.
        if (cine.state.getState().playing) notes.image()
        else cell.noteUserMoved()
      },
      onRebuiltSlice: () => !reformat.isUnfinished() && notes.rebuiltSlice(),
      onWindow(range, isPresented) {
        if (!isReady()) return
        if (!isPresented && !WINDOW_TOOLS.has(tools.activeTool.getState())) look.noteDrift(range)
        if (!reformat.isUnfinished()) notes.window(range)
        viewChange.request()
      },
      onCamera: viewChange.request,
    }),
    followHands(element.parentElement!, () => cell.noteActs(true)),
    stayToDraw(element, cell),
    followPictures(viewportId, cell.noteDrawn),
    noteCover(viewportId, reformat.isUnfinished),
    followSize(element),
    followLoadFailures(loader.fill),
    followRecovery(cell.begin),
    cell.listed.subscribe(loader.follow),
    followDrawings({
      onDrawn() {
        if (isActive()) tools.warns.setState(true, true)
      },
    }),
    tools.activeTool.subscribe((tool) => !toolOf(tool).inMm && reformat.forgetFailure()),
    reformat.state.subscribe(saved.update),
    saved.follow(),
    cine.state.subscribe((now, before) => before.playing && !now.playing && stackView(viewportId) && cell.noteUserMoved()),
    overlayPreferences.subscribe(cell.showScale),
    calibrations.subscribe(() => isReady() && notes.image()),
    grid.subscribe((now, before) => {
      fitLayout(now)
      if (now.isExporting || now.layoutPreset !== before.layoutPreset) cine.stop()
      // The toolkit takes no press in another cell while a drawing is unfinished here.
      if (before.activeSlot === slot && now.activeSlot !== slot) dropHalfDrawn(viewportId)
    }),
    putDrawingsIntoPictures(viewportId),
    offerReading(element, cell),
    viewChange.cancel,
    () => isActive() && dropHalfDrawn(viewportId),
  ])
}
