import { useState, type Ref } from 'react'
import { useStore } from 'zustand'
import { TOOL } from '../imaging/index.ts'
import { CellHeader } from './cell-header.tsx'
import { CineBar } from './cine-bar.tsx'
import { CornerOverlays } from './corner-overlays.tsx'
import styles from './dicom-viewport.module.css'
import { LoadStatus } from './load-status.tsx'
import { PhaseBar } from './phase-bar.tsx'
import { upArrowSliceDelta } from './slice-direction.ts'
import { SliceScrollBar } from './slice-scroll-bar.tsx'
import type { StackViewportHandle, StackViewportProps } from './stack-viewport-props.ts'
import { useStackCell } from './use-stack-cell.ts'
import { useViewportHandle } from './use-viewport-handle.ts'
import { fitImage, zoomBy } from './view-actions.ts'

/** One image series in one cell of the grid. Another series in the cell is another component. */
export function DicomViewport({ ref, ...props }: StackViewportProps & { readonly ref?: Ref<StackViewportHandle> }) {
  const { viewportId, isActive, instances, overlays, patient, phase } = props
  const [element, setElement] = useState<HTMLDivElement | null>(null)
  const cell = useStackCell(props, element)
  const { image, loader, tools, cine, isReady, showSlice } = cell
  const activeTool = useStore(tools.activeTool)
  const loading = useStore(loader.state, (state) => state.phase === 'loading')
  const hasSlices = useStore(image, ({ sliceTotal }) => sliceTotal >= 2) && (loading || isReady)
  useViewportHandle(ref, cell, viewportId, element)

  return (
    <div className={styles.cell}>
      <CellHeader cell={cell} patient={patient} instances={instances} isActive={isActive} />
      <div
        className={`${styles.image} ${activeTool === TOOL.stackScroll ? 'viewerScrollToolActive' : ''}`}
        inert={overlays.exportLocked}
      >
        <div ref={setElement} className={`ov-stack-viewport ${styles.canvasHost}`} data-qa="stack-viewport" />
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
        <LoadStatus loader={loader} instances={instances} />
        <div className={`viewportBottomBars ${styles.bottomBars}`} data-qa="viewport-bottom-bars">
          {phase && <PhaseBar {...phase} isActive={isActive} onChange={(index) => props.callbacks.onPhaseChange?.(index)} />}
          {hasSlices && (
            <CineBar
              cine={cine}
              slices={image}
              element={element}
              isActive={isActive}
              loading={loading}
              compact={props.coordination.layoutPreset !== '1x1'}
              upDelta={upArrowSliceDelta(instances[0]?.imagePositionPatient, instances.at(-1)?.imagePositionPatient)}
              onStepSlice={showSlice}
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
