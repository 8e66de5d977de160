import { lazy, Suspense, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { SeriesRowKind } from '#shared/images/instance-record.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'
import { PaneMessage } from './pane/pane-message.tsx'
import { SeriesFiles } from './pane/series-files.tsx'

/** Each pane needs libraries of its own. They are loaded only when such a series is opened. */
const PANES = {
  document: lazy(() => import('./document/document-pane.tsx')),
  waveform: lazy(() => import('./ecg/ecg-pane.tsx')),
  report: lazy(() => import('./report/report-pane.tsx')),
  video: lazy(() => import('./video/video-pane.tsx')),
}
const LOADING = { document: 'document.loading', waveform: 'ecg.loading', report: 'report.loading', video: 'video.loading' } as const

type NonImagePaneProps = { readonly kind: SeriesRowKind; readonly series: IndexSeries; readonly isActive: boolean }

/**
 * Shows a document, an ECG, a report or a video in a cell of the grid. Of a series with several files, it shows one at
 * a time.
 */
export function NonImagePane({ kind, series, isActive }: NonImagePaneProps) {
  const { t } = useTranslation()
  const Pane = PANES[kind]
  const files = series.instances
  // The file is kept by its path, since a scan that is still running may put other files before it.
  const [chosen, setChosen] = useState(files[0]?.filePath)
  const index = Math.max(0, files.findIndex(({ filePath }) => filePath === chosen))
  const file = files[index]
  return (
    <SeriesFiles index={index} total={files.length} onChange={(next) => setChosen(files[next]?.filePath)}>
      <Suspense fallback={<PaneMessage ground={kind === 'report' ? 'text' : 'picture'}>{t(LOADING[kind])}</PaneMessage>}>
        {/* The key makes the pane start anew with each file. */}
        <Pane key={`${file?.filePath} ${file?.sopInstanceUID}`} file={file} seriesUID={series.seriesInstanceUID} isActive={isActive} />
      </Suspense>
    </SeriesFiles>
  )
}
