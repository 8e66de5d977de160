/** What a cell shows of its series, and what the cell may ask of the loader that fills its stack. */
import type { StoreApi } from 'zustand/vanilla'
import type { ImageId } from '../imaging/index.ts'

export type LoadPhase = 'idle' | 'loading' | 'ready' | 'error'
/** Message keys under "viewport." of the viewer namespace. */
export type LoadErrorKey = 'failedLoad' | 'fileTooLarge' | 'frameCountExceeded' | 'pathNotAllowed'

export type SliceInfo = {
  readonly sliceThickness?: number
  readonly sliceLocation?: number
  /** Row spacing, column spacing in mm; absent when the file gives none. */
  readonly pixelSpacing?: readonly [number, number]
  readonly ultrasoundUncalibrated?: true
  readonly rows?: number
  readonly columns?: number
}

export type CellImageState = {
  readonly phase: LoadPhase
  readonly errorKey: LoadErrorKey
  /** 1-based; 0 = none yet. */
  readonly sliceIndex: number
  readonly sliceTotal: number
  readonly sliceInfo: SliceInfo
  /** The window or the camera differs from the view right after loading. */
  readonly viewModified: boolean
  readonly sliceLoadIssues: number
}

export type SeriesStackLoader = {
  /** Changes with each slice shown, but not while cine plays: the cell then passes nothing to `noteSliceShown`. */
  readonly state: StoreApi<CellImageState>
  /** Starts over. The hook itself does this at mount and after a lost graphics context. */
  loadSeries(): void
  stackImageIds(): readonly ImageId[]
  /** Displayable instances put on the stack so far. */
  loadedInstances(): number
  /** The cell's new-image listener calls this: state, `onSliceChange`, disc focus and the disc's read-ahead follow. */
  noteSliceShown(index0: number, imageId: ImageId | undefined): void
  /** The cell's listeners of window and camera changes call this. */
  noteViewChanged(): void
  /** False until the first image has its window: earlier window events are the loading's own. */
  voiEventsOpen(): boolean
  /** Shows the slice now (true), or as soon as the stack holds it (false). */
  showSliceIndex0(index0: number): Promise<boolean>
  /** Brings a stack whose series has more frames than it shows up to date; answers the images on it afterwards. */
  resyncStack(): Promise<number>
  /** The view on screen becomes the one that `resetView` returns to; null while a reformatted plane is shown. */
  setBaseline(baseline: 'current' | null): void
  resetView(): void
  /** The window that the MR image on screen stores; false when it has none. */
  applyMrDicomWindow(): boolean
}
