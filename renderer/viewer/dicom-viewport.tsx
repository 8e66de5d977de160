import { useMemo, useState, type CSSProperties, type MouseEvent, type Ref } from 'react'
import { useStore } from 'zustand'
import { TOOL } from '../imaging/index.ts'
import { CellHeader } from './cell-header.tsx'
import { acquisitionPlaneFromInstances, hasOtherPlanes } from './cell-plane.ts'
import { CineBar } from './cine-bar.tsx'
import { CornerOverlays } from './corner-overlays.tsx'
import styles from './dicom-viewport.module.css'
import { LoadStatus } from './load-status.tsx'
import { PhaseBar } from './phase-bar.tsx'
import { PlaneOrientationControl } from './plane-control.tsx'
import { upArrowSliceDelta } from './slice-direction.ts'
import { SliceScrollBar } from './slice-scroll-bar.tsx'
import type { StackViewportHandle, StackViewportProps } from './stack-viewport-props.ts'
import { useStackCell } from './use-stack-cell.ts'
import { useViewportHandle } from './use-viewport-handle.ts'
import { fitImage, zoomBy } from './view-actions.ts'

/** With the space around them. */
const CINE_BAR_PX = 48
const PHASE_BAR_PX = 44

/** One image series in one cell of the grid. Another series in the cell is another component. */
export function DicomViewport({ ref, ...props }: StackViewportProps & { readonly ref?: Ref<StackViewportHandle> }) {
  const { viewportId, isActive, instances, overlays, patient, phase } = props
  const [element, setElement] = useState<HTMLDivElement | null>(null)
  const cell = useStackCell(props, element)
  const { image, loader, tools, showSlice } = cell
  const activeTool = useStore(tools.activeTool)
  const loadPhase = useStore(loader.state, (state) => state.phase)
  const isReady = loadPhase === 'ready'
  const loading = loadPhase === 'loading'
  const hasSlices = useStore(image, ({ sliceTotal }) => sliceTotal >= 2) && (loading || isReady)
  // A press on a control leaves the keyboard with the image: Space plays and the arrows scroll, whatever was pressed last.
  const keepKeysOnImage = (event: MouseEvent) => {
    event.preventDefault()
    element?.focus({ preventScroll: true })
  }
  const coveredBelow = (hasSlices ? CINE_BAR_PX : 0) + (phase ? PHASE_BAR_PX : 0)
  useViewportHandle(ref, cell, element)

  const { plane, loading: planeLoading, failure } = useStore(cell.reformat.state)
  const otherPlanes = useMemo(() => hasOtherPlanes(instances), [instances])
  const nativePlane = useMemo(() => acquisitionPlaneFromInstances(instances) ?? 'axial', [instances])

  return (
    <div className={styles.cell}>
      <CellHeader cell={cell} patient={patient} instances={instances} isActive={isActive} reformatWarning={failure} />
      <div
        className={`dark ${styles.image} ${isActive ? styles.active : ''} ${activeTool === TOOL.stackScroll ? 'viewerScrollToolActive' : ''}`}
        style={{ '--covered-below': `${coveredBelow}px` } as CSSProperties}
        inert={overlays.exportLocked}
        // The toolkit keeps every key on the image from the browser, and so would hold the focus there for ever.
        onKeyDownCapture={(event) => event.key === 'Tab' && event.stopPropagation()}
      >
        <div
          ref={setElement}
          className={`ov-stack-viewport ${styles.canvasHost}`}
          data-qa="stack-viewport"
          data-covered-below={coveredBelow}
        />
        <CornerOverlays
          image={image}
          patient={patient}
          showPatient={overlays.patientOnViewportEnabled}
          hasPresentation={false}
          keyImageSliceIndexes={overlays.keyImageSliceIndexes}
          besideControl={false}
          viewportId={viewportId}
          element={element}
          cursorValueEnabled={overlays.cursorValueEnabled !== false}
        />
        {otherPlanes && element && isReady && (
          <div className={styles.planes} onMouseDown={keepKeysOnImage}>
            <PlaneOrientationControl
              selected={plane ?? nativePlane}
              nativePlane={nativePlane}
              loading={planeLoading}
              disabled={!isActive}
              onSelect={(next) => cell.reformat.show(next === nativePlane ? null : next, element, instances)}
            />
          </div>
        )}
        <LoadStatus loader={loader} instances={instances} />
        <div className={`viewportBottomBars ${styles.bottomBars}`} data-qa="viewport-bottom-bars">
          {phase && <PhaseBar {...phase} isActive={isActive} onChange={(index) => props.callbacks.onPhaseChange?.(index)} />}
          {hasSlices && (
            <CineBar
              onMouseDown={keepKeysOnImage}
              cell={cell}
              element={element}
              isActive={isActive}
              loading={loading}
              compact={props.coordination.layoutPreset !== '1x1'}
              upDelta={upArrowSliceDelta(instances[0]?.imagePositionPatient, instances.at(-1)?.imagePositionPatient)}
              onZoomIn={() => zoomBy(viewportId, 1)}
              onZoomOut={() => zoomBy(viewportId, -1)}
              onFit={() => fitImage(viewportId)}
              panActive={activeTool === TOOL.pan}
              onTogglePan={() => tools.toggle(TOOL.pan)}
              windowActive={activeTool === TOOL.windowLevel}
              onToggleWindow={() => tools.toggle(TOOL.windowLevel)}
            />
          )}
        </div>
        {hasSlices && <SliceScrollBar slices={image} isActive={isActive} onChange={showSlice} />}
      </div>
    </div>
  )
}
