import { useEffect, useLayoutEffect, useRef, useState, type CSSProperties, type FocusEvent, type PointerEvent, type ReactNode } from 'react'
import { useStore } from 'zustand'
import { isUltrasound } from '#shared/images/modality.ts'
import { getSeriesFrameCount } from '#shared/studies/series-queries.ts'
import { isBeingDrawnOn, keepTextsUncovered, type ImageId } from '../imaging/index.ts'
import { DrawingTextPrompt, toolOf } from '../tools/index.ts'
import { isPressSpent, spendPress } from '../ui/index.ts'
import type { Cell } from './cell/cell.ts'
import { useCalibrationLine } from './cell/use-calibration-line.ts'
import { CellHeader } from './texts/cell-header.tsx'
import { CellPlanes } from './controls/cell-planes.tsx'
import { CellStrip } from './controls/cell-strip.tsx'
import { CellTilt } from './controls/cell-tilt.tsx'
import { CineBar, PlayButton } from './controls/cine-bar.tsx'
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
import places from './surface.module.css'
import { useSliceKeys } from './slices/use-slice-keys.ts'
import { phaseOf } from './state/listed-series.ts'
import { useOverlayPreferences } from './state/overlay-preferences.ts'
import { useIsActive } from './cell/use-cell.ts'

/** The cell whose bars or planes the pointer is near. The next phase comes with elements of its own, which begin with it under a pointer that rests. */
let nearControls: string | undefined

/**
 * In a low cell the bars lie over the image. With a tool that draws in hand, they wait until the pointer is this close to the cell's edge.
 * The middle of their buttons is 16 px above it, and whoever aims there presses a little higher at times.
 */
const FOOT_PX = 22

/**
 * In a small cell the bars and the planes show only while the pointer is where they are, and nothing appears under a line that is being
 * drawn. The style sheet reads both from attributes.
 */
function notePointer({ viewportId, tools }: Cell, { type, currentTarget: surface, target, clientX, clientY, buttons }: PointerEvent<HTMLElement>): void {
  const isPressed = buttons !== 0
  // Who holds the slider for the phases may leave the bar.
  if (isPressed && !surface.querySelector(`.${styles.canvasHost}`)!.contains(target as Node)) return
  const { bottom: foot } = surface.getBoundingClientRect()
  const mayDraw = toolOf(tools.activeTool.getState()).section !== 'view' && !surface.hasAttribute('data-near-controls')
  const isNear = [...surface.querySelectorAll(`.${places.bars}, .${places.planes}`)].some((controls) => {
    const { top, right, bottom } = controls.getBoundingClientRect()
    const waits = mayDraw && controls.classList.contains(places.bars!) && bottom >= foot - 1
    return clientY >= (waits ? foot - FOOT_PX : top) && clientX <= right
  })
  // What a spent tap has begun is dropped right after it.
  const draws = isPressed || (isBeingDrawnOn(viewportId) && !(type === 'pointerup' && isPressSpent()))
  surface.toggleAttribute('data-draws', draws)
  surface.toggleAttribute('data-near-controls', isNear && !draws)
  nearControls = isNear && !draws ? viewportId : undefined
}

/** A finger never hovers. The image that it has touched last counts as under it, for the panel that makes way there. */
function noteTouched({ currentTarget: surface, target, pointerType }: PointerEvent<HTMLElement>): void {
  const image = surface.querySelector(`.${styles.canvasHost}`)!
  image.toggleAttribute('data-touched', pointerType === 'touch' && image.contains(target as Node))
}

/** A finger that taps at the very foot asks for the bars, whatever tool is in hand, and begins no drawing there. */
function notePress({ viewportId }: Cell, { currentTarget: surface, clientY, pointerType }: PointerEvent<HTMLElement>): void {
  const isAtFoot = clientY >= surface.getBoundingClientRect().bottom - FOOT_PX
  if (pointerType === 'touch' && isAtFoot && !surface.hasAttribute('data-near-controls') && !isBeingDrawnOn(viewportId)) spendPress()
}

/** A finger is near the controls only while it presses, so they stay where it has tapped until it taps elsewhere. */
function noteTap(cell: Cell, event: PointerEvent<HTMLElement>): void {
  if (event.pointerType === 'touch') notePointer(cell, event)
}

function forgetPointer({ currentTarget: surface, pointerType }: PointerEvent<HTMLElement>): void {
  if (pointerType === 'touch') return
  surface.removeAttribute('data-draws')
  surface.removeAttribute('data-near-controls')
  nearControls = undefined
}

/** They also show while the Tab key has led to one of them. The style sheet could tell so itself, but would look for it with every new image. */
function noteFocus({ type, target, currentTarget: surface }: FocusEvent<HTMLElement>): void {
  const isOnControl = target.matches(':focus-visible') && target.closest(`.${places.bars}, .${places.planes}`) !== null
  surface.toggleAttribute('data-focuses-controls', type === 'focus' && isOnControl)
}

type DicomViewportProps = {
  readonly cell: Cell
  /** The images of the series that somebody has found important. */
  readonly keyImages?: ReadonlySet<ImageId>
  /** What somebody has found wrong with images. */
  readonly warnings: ReadonlyMap<ImageId, string>
  /** Called when the user chooses another phase of the series. Phases count from 1. */
  readonly onPhase: (phaseIndex: number) => void
  /** Begins the line above the image. */
  readonly whose: ReactNode
  /** A control in the upper left corner of the image. */
  readonly children?: ReactNode
}

/** Shows a cell with its images. It needs the cell's id as its key, since it cannot change to another cell. */
export function DicomViewport({ cell, keyImages, warnings, onPhase, whose, children }: DicomViewportProps) {
  const { viewportId } = cell
  const host = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => cell.takeOver(host.current!), [cell])
  useEffect(() => cell.mount(host.current!), [cell])
  const surface = useRef<HTMLDivElement>(null)
  const [beginsNearControls] = useState(() => nearControls === viewportId || undefined)
  useEffect(() => keepTextsUncovered(viewportId, surface.current!), [viewportId])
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
  // Ultrasound machines write all around on the image itself: whose it is, the output of the probe, the organ and its sizes.
  const bearsTexts = useStore(cell.listed, ({ series }) => isUltrasound(series.modality))
  const isFilm = useStore(cell.listed, ({ series }) => getSeriesFrameCount(series) >= 2)
  useCalibrationLine(cell, isActive)
  useSliceKeys(isActive && loadPhase === 'ready', cell)
  const bars = Number(hasSlices) + Number(hasPhases)

  return (
    <div className={styles.cell}>
      <CellHeader cell={cell} saysAll={bearsTexts} keyImages={keyImages} rejections={warnings}>
        {/* A press on it chooses the cell, which changes all texts behind it. */}
        {bearsTexts && hasSlices && <PlayButton cine={cell.cine} />}
        {whose}
      </CellHeader>
      <div className={`dark ${styles.image}`} inert={isExporting}>
        <div
          ref={surface}
          className={`${places.surface} ${isActive ? places.active : ''} ${isAlone ? places.alone : ''} ${scrolls ? 'viewerScrollToolActive' : ''}`}
          style={{ '--bars': bars } as CSSProperties}
          data-has-bars={bars > 0 || undefined}
          data-text-at-foot={bearsTexts || undefined}
          data-near-controls={beginsNearControls}
          onPointerDownCapture={noteTouched}
          onPointerMoveCapture={noteTouched}
          onPointerDown={(event) => notePress(cell, event)}
          onPointerMove={(event) => notePointer(cell, event)}
          onPointerUp={(event) => noteTap(cell, event)}
          onPointerLeave={forgetPointer}
          onFocus={noteFocus}
          onBlur={noteFocus}
          onWheel={(event) => passWheel(event, host.current!)}
        >
          <div ref={host} className={`ov-stack-viewport ${styles.canvasHost}`} data-qa="stack-viewport" data-takes-keys />
          {fileOverlaysEnabled && <OverlayPlanesLayer viewportId={viewportId} />}
          <MarksLayer cell={cell} />
          <ReferenceLineLayer cell={cell} />
          {element && <CursorLayer cell={cell} element={element} />}
          {children && <div className={places.corner} data-on-image>{children}</div>}
          {element && hasImage && <CellSides cell={cell} />}
          {hasImage && !bearsTexts && <CornerOverlays cell={cell} keyImages={keyImages} warnings={warnings} besideControl={Boolean(children)} />}
          {element && hasSlices && <CellPlanes className={places.planes} cell={cell} />}
          <LoadStatus cell={cell} />
          <div className={`viewportBottomBars ${places.bars}`} data-qa="viewport-bottom-bars">
            {hasPhases && <PhaseBar cell={cell} onChange={onPhase} />}
            {hasSlices ? <CineBar cell={cell} /> : hasPhases && isFilm && <div className={places.cineRoom} />}
          </div>
          <SliceScrollBar slices={cell.image} isActive={isActive} aimedSlice={cell.aimedSlice} onChange={cell.showSlice} />
          {element && isActive && hasImage && <CellStrip cell={cell} />}
          <CellTilt cell={cell} className={places.notice} />
          <DrawingTextPrompt viewportId={viewportId} isActive={isActive} />
        </div>
      </div>
    </div>
  )
}
