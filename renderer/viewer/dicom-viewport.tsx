import { useMemo, useState, type CSSProperties, type PointerEvent, type Ref } from 'react'
import { useStore } from 'zustand'
import { DrawingTextPrompt } from '../tools/index.ts'
import { captureOf } from './cell-capture.ts'
import { CellHeader } from './texts/cell-header.tsx'
import { CellPlanes } from './controls/cell-planes.tsx'
import { CellStrip } from './controls/cell-strip.tsx'
import { CellTilt } from './controls/cell-tilt.tsx'
import { CineBar } from './controls/cine-bar.tsx'
import { passWheel } from './controls/pass-wheel.ts'
import { CornerOverlays } from './texts/corner-overlays.tsx'
import styles from './dicom-viewport.module.css'
import { LoadStatus } from './loading/load-status.tsx'
import { CursorLayer } from './layers/cursor-layer.tsx'
import { MarksLayer } from './layers/marks-layer.tsx'
import { OverlayPlanesLayer } from './layers/overlay-planes-layer.tsx'
import { ReferenceLineLayer } from './layers/reference-line-layer.tsx'
import { slotRuntime } from './state/slot-runtime.ts'
import { PhaseBar } from './controls/phase-bar.tsx'
import { SliceScrollBar } from './controls/slice-scroll-bar.tsx'
import type { StackViewportHandle } from './stack-viewport-handle.ts'
import type { StackViewportProps } from './state/stack-viewport-props.ts'
import { TopLeftControl } from './top-left-control.tsx'
import { useStackCell } from './use-stack-cell.ts'
import { useViewportHandle } from './use-viewport-handle.ts'

/** Of a bar in a narrow cell, with the space around it. */
const BAR_PX = 42

/** The planes stand in this part on the left, the bars in that part at the foot. */
const PLANES_PX = 90
const BARS_SHARE = 0.4

/** In a small cell the controls only show while the pointer is near them. */
function notePointer({ currentTarget: image, clientX, clientY }: PointerEvent<HTMLElement>): void {
  const { left, bottom, height } = image.getBoundingClientRect()
  image.toggleAttribute('data-near-controls', clientX < left + PLANES_PX || clientY > bottom - height * BARS_SHARE)
}

/** One image series in one cell of the grid. Another series in the cell is another component. */
export function DicomViewport({ ref, ...props }: StackViewportProps & { readonly ref?: Ref<StackViewportHandle> }) {
  const { viewportId, isActive, instances, overlays, patient, phase, callbacks, renderTopLeftControl } = props
  const [element, setElement] = useState<HTMLDivElement | null>(null)
  const cell = useStackCell(props, element)
  const capture = useMemo(() => captureOf(cell, patient), [cell, patient])
  useViewportHandle(ref, props.slot, cell, capture)
  const scrolls = useStore(cell.tools.activeTool) === 'scroll'
  // From one phase of a series to the next the tools stay.
  const hasImage = useStore(cell.image, ({ sliceTotal }) => sliceTotal > 0)
  const hasFailed = useStore(cell.loader.state, (state) => state.phase === 'error')
  const hasSlices = useStore(cell.image, ({ sliceTotal }) => sliceTotal >= 2)
  const hasPresentation = useStore(slotRuntime(props.slot), ({ saved }) => saved.matching.length > 0)
  const coveredBelow = isActive ? BAR_PX * (Number(hasSlices) + Number(phase !== null)) : 0

  return (
    <div className={styles.cell}>
      <CellHeader cell={cell} patient={patient} instances={instances} isActive={isActive} />
      <div
        className={`dark ${styles.image} ${isActive ? styles.active : ''} ${scrolls ? styles.scrolls : ''}`}
        style={{ '--covered-below': `${coveredBelow}px` } as CSSProperties}
        inert={overlays.exportLocked}
        onPointerMove={notePointer}
        onWheel={(event) => element && passWheel(event, element)}
      >
        <div
          ref={setElement}
          className={`ov-stack-viewport ${styles.canvasHost}`}
          data-qa="stack-viewport"
        />
        {overlays.fileOverlaysEnabled !== false && <OverlayPlanesLayer viewportId={viewportId} />}
        <MarksLayer viewportId={viewportId} slot={props.slot} />
        <ReferenceLineLayer viewportId={viewportId} activeViewportId={props.coordination.activeViewportId} />
        {element && <CursorLayer cell={cell} element={element} isActive={isActive} onPick={callbacks.onPatientCursorChange} />}
        {element && isActive && hasImage && !hasFailed && (
          <CellStrip {...props} cell={cell} element={element} copyImage={capture.copyImageWithOverlays} />
        )}
        {renderTopLeftControl && (
          <TopLeftControl
            cell={cell}
            restoreOriginalPlane={() => cell.reformat.show(null)}
            copyImageWithOverlays={capture.copyImageWithOverlays}
            render={renderTopLeftControl}
          />
        )}
        <CornerOverlays
          image={cell.image}
          patient={patient}
          showPatient={overlays.patientOnViewportEnabled}
          hasPresentation={hasPresentation}
          keyImageSliceIndexes={overlays.keyImageSliceIndexes}
          besideControl={renderTopLeftControl !== undefined}
          viewportId={viewportId}
          element={element}
          cursorValueEnabled={overlays.cursorValueEnabled !== false}
        />
        {element && hasSlices && (
          <CellPlanes className={styles.planes} cell={cell} element={element} instances={instances} series={patient} isActive={isActive} />
        )}
        <CellTilt cell={cell} seriesInstanceUID={props.seriesInstanceUID} instances={instances} className={styles.tilt} />
        <LoadStatus loader={cell.loader} instances={instances} onTryAgain={cell.tryAgain} />
        <div className={`viewportBottomBars ${styles.bottomBars}`} data-qa="viewport-bottom-bars">
          {phase && <PhaseBar {...phase} isActive={isActive} onChange={(index) => callbacks.onPhaseChange?.(index)} />}
          {hasSlices && (
            <CineBar
              cell={cell}
              element={element}
              isActive={isActive}
              compact={props.coordination.layoutPreset !== '1x1'}
              instances={instances}
            />
          )}
        </div>
        <SliceScrollBar slices={cell.image} isActive={isActive} aimedSlice={cell.aimedSlice} onChange={cell.showSlice} />
        <DrawingTextPrompt viewportId={viewportId} isActive={isActive} />
      </div>
    </div>
  )
}
