import { useEffect, useLayoutEffect, useRef, type CSSProperties, type FocusEvent, type PointerEvent, type ReactNode } from 'react'
import { useStore } from 'zustand'
import { getSeriesFrameCount } from '#shared/studies/series-queries.ts'
import { keepTextsUncovered, type ImageId } from '../imaging/index.ts'
import { DrawingTextPrompt } from '../tools/index.ts'
import type { Cell } from './cell/cell.ts'
import { useCalibrationLine } from './cell/use-calibration-line.ts'
import { CellHeader } from './texts/cell-header.tsx'
import { CellPlanes } from './controls/cell-planes.tsx'
import { CellStrip } from './controls/cell-strip.tsx'
import { CellTilt } from './controls/cell-tilt.tsx'
import { CineBar } from './controls/cine-bar.tsx'
import { passWheel } from './controls/pass-wheel.ts'
import { CornerOverlays } from './texts/corner-overlays.tsx'
import styles from './dicom-viewport.module.css'
import { LoadStatus } from './texts/load-status.tsx'
import { CursorLayer } from './layers/cursor-layer.tsx'
import { MarksLayer } from './layers/marks-layer.tsx'
import { OverlayPlanesLayer } from './layers/overlay-planes-layer.tsx'
import { ReferenceLineLayer } from './layers/reference-line-layer.tsx'
import { PhaseBar } from './controls/phase-bar.tsx'
import { CellSides } from './sides/cell-sides.tsx'
import { SliceScrollBar } from './slices/slice-scroll-bar.tsx'
import { useSliceKeys } from './slices/use-slice-keys.ts'
import { phaseOf } from './state/listed-series.ts'
import { useOverlayPreferences } from './state/overlay-preferences.ts'
import { useIsActive } from './cell/use-cell.ts'

/** The choice of planes is within this distance of the left edge. */
const PLANES_PX = 90
/** The bars are in this share of the cell's height, at the foot. */
const BARS_SHARE = 0.4

/** In a small cell the controls only show while the pointer is near them. The style sheet reads this from an attribute. */
function notePointer({ currentTarget: image, clientX, clientY }: PointerEvent<HTMLElement>): void {
  const { left, bottom, height } = image.getBoundingClientRect()
  image.toggleAttribute('data-near-controls', clientX < left + PLANES_PX || clientY > bottom - height * BARS_SHARE)
}

/** They also show while the Tab key has led to one of them. The style sheet could tell so itself, but would look for it with every new image. */
function noteFocus({ type, target, currentTarget: image }: FocusEvent<HTMLElement>): void {
  const isOnControl = target.matches(':focus-visible') && target.closest(`.${styles.bottomBars}, .${styles.planes}`) !== null
  image.toggleAttribute('data-focuses-controls', type === 'focus' && isOnControl)
}

type DicomViewportProps = {
  readonly cell: Cell
  /** The images of the series that somebody has found important. */
  readonly keyImages?: ReadonlySet<ImageId>
  /** What somebody has found wrong with images. */
  readonly warnings: ReadonlyMap<ImageId, string>
  /** Called when the user chooses another phase of the series. Phases count from 1. */
  readonly onPhase: (phaseIndex: number) => void
  /** A control in the upper left corner of the image. */
  readonly children?: ReactNode
}

/** Shows a cell with its images. It needs the cell's id as its key, since it cannot change to another cell. */
export function DicomViewport({ cell, keyImages, warnings, onPhase, children }: DicomViewportProps) {
  const { viewportId } = cell
  const host = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => cell.takeOver(host.current!), [cell])
  useEffect(() => cell.mount(host.current!), [cell])
  const frame = useRef<HTMLDivElement>(null)
  useEffect(() => keepTextsUncovered(viewportId, frame.current!), [viewportId])
  const element = useStore(cell.element)
  const isActive = useIsActive(cell)
  const isExporting = useStore(cell.grid, (grid) => grid.isExporting)
  const isAlone = useStore(cell.grid, ({ layoutPreset }) => layoutPreset === '1x1')
  const { fileOverlaysEnabled } = useOverlayPreferences()
  const scrolls = useStore(cell.tools.activeTool) === 'scroll'
  // While the next phase of a series loads, the number of slices stays known, and with it the tools stay on screen.
  const hasImage = useStore(cell.image, ({ sliceTotal }) => sliceTotal > 0)
  const hasSlices = useStore(cell.image, ({ sliceTotal }) => sliceTotal >= 2)
  const loadPhase = useStore(cell.loader.state, ({ phase }) => phase)
  const hasPhases = useStore(cell.listed, (listed) => phaseOf(listed) !== undefined)
  const isFilm = useStore(cell.listed, ({ series }) => getSeriesFrameCount(series) >= 2)
  useCalibrationLine(cell, isActive)
  useSliceKeys(isActive && loadPhase === 'ready', cell)
  const bars = isActive ? Number(hasSlices) + Number(hasPhases) : 0

  return (
    <div className={styles.cell}>
      <CellHeader cell={cell} />
      <div
        ref={frame}
        className={`dark ${styles.image} ${isActive ? styles.active : ''} ${isAlone ? styles.alone : ''} ${scrolls ? 'viewerScrollToolActive' : ''}`}
        style={{ '--bars': bars } as CSSProperties}
        data-has-bars={bars > 0 || undefined}
        inert={isExporting}
        onPointerMove={notePointer}
        onFocus={noteFocus}
        onBlur={noteFocus}
        onWheel={(event) => passWheel(event, host.current!)}
      >
        <div ref={host} className={`ov-stack-viewport ${styles.canvasHost}`} data-qa="stack-viewport" />
        {fileOverlaysEnabled && <OverlayPlanesLayer viewportId={viewportId} />}
        <MarksLayer cell={cell} />
        <ReferenceLineLayer cell={cell} />
        {element && <CursorLayer cell={cell} element={element} />}
        {children && <div className={styles.corner} data-on-image>{children}</div>}
        {element && hasImage && <CellSides cell={cell} />}
        {hasImage && <CornerOverlays cell={cell} keyImages={keyImages} warnings={warnings} besideControl={Boolean(children)} />}
        {element && hasSlices && <CellPlanes className={styles.planes} cell={cell} element={element} />}
        <LoadStatus cell={cell} />
        <div className={`viewportBottomBars ${styles.bottomBars}`} data-qa="viewport-bottom-bars">
          {hasPhases && <PhaseBar cell={cell} onChange={onPhase} />}
          {hasSlices ? <CineBar cell={cell} /> : hasPhases && isFilm && <div className={styles.cineRoom} />}
        </div>
        <SliceScrollBar slices={cell.image} isActive={isActive} aimedSlice={cell.aimedSlice} onChange={cell.showSlice} />
        {element && isActive && hasImage && <CellStrip cell={cell} element={element} />}
        <CellTilt cell={cell} className={styles.tilt} />
        <DrawingTextPrompt viewportId={viewportId} isActive={isActive} />
      </div>
    </div>
  )
}
