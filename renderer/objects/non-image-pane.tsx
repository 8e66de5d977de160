import { lazy, Suspense, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { SeriesRowKind } from '#shared/images/instance-record.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'
import { PaneMessage } from './pane/pane-message.tsx'
import { SeriesFiles } from './pane/series-files.tsx'

/** Each comes with libraries of its own, which only those who open such a series wait for. */
const PANES = {
  document: lazy(() => import('./document/document-pane.tsx')),
  waveform: lazy(() => import('./ecg/ecg-pane.tsx')),
  report: lazy(() => import('./report/report-pane.tsx')),
  video: lazy(() => import('./video/video-pane.tsx')),
}
const LOADING = { document: 'document.loading', waveform: 'ecg.loading', report: 'report.loading', video: 'video.loading' } as const

type NonImagePaneProps = { readonly kind: SeriesRowKind; readonly series: IndexSeries; readonly isActive: boolean }

/** A document, ECG, report or video in a cell of the grid. Of a series with several, one at a time. */
export function NonImagePane({ kind, series, isActive }: NonImagePaneProps) {
  const { t } = useTranslation()
  const Pane = PANES[kind]
  const files = series.instances
  // By its path: a scan that still runs may put other files before it.
  const [chosen, setChosen] = useState(files[0]?.filePath)
  const place = Math.max(0, files.findIndex(({ filePath }) => filePath === chosen))
  const file = files[place]
  return (
    <SeriesFiles place={place} total={files.length} onChange={(next) => setChosen(files[next]?.filePath)}>
      <Suspense fallback={<PaneMessage look={kind === 'report' ? 'text' : 'picture'}>{t(LOADING[kind])}</PaneMessage>}>
        {/* Another file begins anew in every respect. */}
        <Pane key={`${file?.filePath} ${file?.sopInstanceUID}`} file={file} seriesUID={series.seriesInstanceUID} isActive={isActive} />
      </Suspense>
    </SeriesFiles>
  )
}
