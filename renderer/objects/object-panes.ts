/** How each kind of series that holds no images is named in the study list, and what shows it in a cell. */
import type { ParseKeys } from 'i18next'
import { Activity, FileText, Film, Layers, type LucideIcon } from 'lucide-react'
import { lazy, type ComponentType, type LazyExoticComponent } from 'react'
import type { SeriesRowKind } from '#shared/images/object-kinds.ts'
import type { PaneProps } from './pane/pane-props.ts'

type ObjectPane = {
  readonly icon: LucideIcon
  /** The name of a series that has no description. */
  readonly name: ParseKeys<'common'>
  readonly loading: ParseKeys<'common'>
  readonly ground: 'picture' | 'text'
  /** Each pane needs libraries of its own. They are loaded only when such a series is opened. */
  readonly Pane: LazyExoticComponent<ComponentType<PaneProps>>
}

export const OBJECT_PANES = {
  document: {
    icon: Layers, name: 'studyBrowser.reportSeries', loading: 'document.loading', ground: 'picture',
    Pane: lazy(() => import('./document/document-pane.tsx')),
  },
  waveform: {
    icon: Activity, name: 'studyBrowser.ecgSeries', loading: 'ecg.loading', ground: 'picture',
    Pane: lazy(() => import('./ecg/ecg-pane.tsx')),
  },
  report: {
    icon: FileText, name: 'studyBrowser.reportDocSeries', loading: 'report.loading', ground: 'text',
    Pane: lazy(() => import('./report/report-pane.tsx')),
  },
  video: {
    icon: Film, name: 'studyBrowser.videoSeries', loading: 'video.loading', ground: 'picture',
    Pane: lazy(() => import('./video/video-pane.tsx')),
  },
} as const satisfies Record<SeriesRowKind, ObjectPane>
