import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { NonImagePane } from '../../objects/index.ts'
import { showPhase, useGrid, useKeyImages } from '../../session/index.ts'
import { DicomViewport, type Cell } from '../../viewer/index.ts'
import { canHaveLesions, VolumeMeasureCellControl } from '../../volume-measure/index.ts'
import { CellMessage } from './cell-message.tsx'
import { ViewerErrorBoundary } from './viewer-error-boundary.tsx'
import styles from './viewport-cell.module.css'
import { WhoseCell } from './whose-cell.tsx'

type ViewportCellProps = { readonly slot: number; readonly isActive: boolean }

/** What one cell of the grid shows. */
export function ViewportCell({ slot, isActive }: ViewportCellProps) {
  const { t } = useTranslation('viewer')
  const cell = useGrid(({ cells }) => cells[slot])
  if (!cell) return <CellMessage>{t('layout.emptyCell')}</CellMessage>
  return (
    <ViewerErrorBoundary key={cell.id} seriesUID={cell.seriesUID}>
      <CellContent cell={cell} isActive={isActive} />
    </ViewerErrorBoundary>
  )
}

function CellContent({ cell, isActive }: { readonly cell: Cell; readonly isActive: boolean }) {
  const { study, series } = useStore(cell.listed)
  const { imageIdsBySeries, warnings } = useKeyImages()(study)
  if (series.kind) {
    return (
      <div className={styles.object}>
        <WhoseCell cell={cell} />
        <NonImagePane kind={series.kind} cell={cell} isActive={isActive} />
      </div>
    )
  }
  return (
    <DicomViewport
      cell={cell}
      keyImages={imageIdsBySeries.get(cell.seriesUID)}
      warnings={warnings}
      onPhase={(phase) => showPhase(cell, phase)}
      whose={<WhoseCell cell={cell} />}
    >
      {canHaveLesions(series) && <VolumeMeasureCellControl cell={cell} />}
    </DicomViewport>
  )
}
