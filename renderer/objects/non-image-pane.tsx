import { Suspense } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import type { SeriesRowKind } from '#shared/images/object-kinds.ts'
import { useInstances, type Cell } from '../viewer/index.ts'
import { OBJECT_PANES } from './object-panes.ts'
import { PaneMessage } from './pane/pane-message.tsx'
import { SeriesFiles } from './pane/series-files.tsx'

type NonImagePaneProps = { readonly kind: SeriesRowKind; readonly cell: Cell; readonly isActive: boolean }

/**
 * Shows a document, an ECG, a report or a video in a cell of the grid. Of a series with several files, it shows one at
 * a time.
 */
export function NonImagePane({ kind, cell, isActive }: NonImagePaneProps) {
  const { t } = useTranslation()
  const { Pane, loading, ground } = OBJECT_PANES[kind]
  const files = useInstances(cell)
  // The file is kept by its path, since a scan that is still running may put other files before it.
  const chosen = useStore(cell.chosenFile)
  const index = Math.max(0, files.findIndex(({ filePath }) => filePath === chosen))
  const file = files[index]
  return (
    <SeriesFiles index={index} total={files.length} onChange={(next) => cell.chosenFile.setState(files[next]?.filePath, true)}>
      <Suspense fallback={<PaneMessage ground={ground}>{t(loading)}</PaneMessage>}>
        {/* The key makes the pane start anew with each file. */}
        <Pane key={`${file?.filePath} ${file?.sopInstanceUID}`} file={file} seriesUID={cell.seriesUID} isActive={isActive} />
      </Suspense>
    </SeriesFiles>
  )
}
