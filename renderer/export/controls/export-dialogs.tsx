import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { NO_IMAGE } from '../../viewer/index.ts'
import { CopyNotice, isolated } from '../../ui/index.ts'
import { activeCell, useGrid } from '../../session/index.ts'
import { cancelExport, exports, startExport } from '../run/exports.ts'
import { fpsFor } from '../job/export-cells.ts'
import { useActiveImages, useHasImages } from '../job/exportable.ts'
import { ExportDialog } from './export-dialog.tsx'
import { ExportKeys } from './export-keys.tsx'
import { ProgressDialog } from './progress-dialog.tsx'

/** All dialogs and messages of exports, and their keyboard shortcuts. */
export function ExportDialogs() {
  const { isAsking, progress, copied } = useStore(exports)
  const isRunning = useGrid(({ isExporting }) => isExporting)
  return (
    <>
      <ExportKeys />
      {isAsking && <Asking />}
      {copied && <CopyNotice copied={copied} onClose={() => exports.setState({ copied: null })} />}
      {isRunning && progress && <ProgressDialog progress={progress} onCancel={cancelExport} />}
    </>
  )
}

function Asking() {
  const { t } = useTranslation()
  const layoutPreset = useGrid((grid) => grid.layoutPreset)
  const cell = useGrid(activeCell)
  const image = cell?.image ?? NO_IMAGE
  const series = useActiveImages()
  const sliceCount = useStore(image, ({ sliceTotal }) => sliceTotal)
  const hasImages = useHasImages()
  if (!series || !cell) return null
  const { modality, seriesDescription } = series
  return (
    <ExportDialog
      seriesLabel={[modality, seriesDescription && isolated(seriesDescription)].filter(Boolean).join(' · ') || t('viewer.currentSeries')}
      sliceCount={sliceCount}
      fps={fpsFor(cell)}
      layoutPreset={layoutPreset}
      layoutSnapshotAvailable={layoutPreset !== '1x1' && hasImages}
      onClose={() => exports.setState({ isAsking: false })}
      onExport={(settings) => void startExport(settings)}
    />
  )
}
