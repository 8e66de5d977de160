/**
 * How long an opening takes to get where: listed, first image, the series whole, all headers read. A record and what
 * happens go in; the next record and what there is to report come out.
 */
import type { SourceType } from '#shared/studies/library-records.ts'
import type { ContentMix, OpenedContents, UsageReport } from '../../analytics/index.ts'

export type LoadRecord = {
  /** The number of the open; also tells reports on the same one apart. */
  readonly epoch: number
  readonly source: SourceType
  readonly startedAt: number
  readonly contents: OpenedContents
  readonly scanDone: boolean
  readonly firstImage: boolean
  readonly enrichment: 'none' | 'running' | 'done'
  /** The first series that the user looks at is there as a whole. */
  readonly openSeriesLoaded: boolean
  /** Everything has been read from the disc. */
  readonly fillComplete: boolean
  /** The series that the user looks at, and since when he has waited for it. */
  readonly focusedUID: string | null
  readonly switchedAt: number | null
  readonly loadedSeries: ReadonlySet<string>
}

export type LoadNote =
  | { readonly type: 'scanned'; readonly contents: OpenedContents; readonly mix: ContentMix }
  | { readonly type: 'enriching' | 'enriched' }
  | { readonly type: 'focused' | 'shown' | 'loaded'; readonly seriesUID: string }
  | { readonly type: 'filled'; readonly interleave: number; readonly leftover: number }
  /** The opening is still under way after this long. */
  | { readonly type: 'waited'; readonly ms: number; readonly stage: 'read' | 'decode' | 'render' | undefined }

export const LOAD_SLOW_THRESHOLDS_MS = [30_000, 60_000, 180_000, 600_000] as const

type Milestone = Extract<UsageReport, { type: 'openMilestone' }>['milestone']
type After = { readonly record: LoadRecord; readonly reports: readonly UsageReport[] }

export const startOfLoad = (epoch: number, source: SourceType, startedAt: number): LoadRecord => ({
  epoch,
  source,
  startedAt,
  contents: { images: [], seriesCount: 0 },
  scanDone: false,
  firstImage: false,
  enrichment: 'none',
  openSeriesLoaded: false,
  fillComplete: false,
  focusedUID: null,
  switchedAt: null,
  loadedSeries: new Set(),
})

/** What is still awaited; nothing when the opening is over. */
function resolveLoadSlowPhase(record: LoadRecord) {
  if (!record.scanDone) return 'scanning'
  if (!record.firstImage) return 'waiting_first_image'
  if (record.source === 'cd' && !record.fillComplete) return 'filling'
  if (record.source !== 'file' && !record.openSeriesLoaded) return 'loading_pixels'
  return record.enrichment === 'running' ? 'enriching' : undefined
}

export function afterNote(record: LoadRecord, note: LoadNote, now: number): After {
  const { contents, startedAt, focusedUID, switchedAt } = record
  const changed = (change: Partial<LoadRecord>, ...reports: readonly UsageReport[]): After => ({ record: { ...record, ...change }, reports })
  const milestone = (name: Milestone, since = startedAt, more = {}): UsageReport => ({
    type: 'openMilestone', milestone: name, durationMs: Math.max(0, now - since), ...contents, ...more,
  })
  switch (note.type) {
    case 'scanned': {
      const { contents: found, mix } = note
      const durationMs = Math.max(0, now - startedAt)
      return changed({ scanDone: true, contents: found }, { type: 'openSucceeded', durationMs, mix, ...found })
    }
    case 'enriching':
      return changed({ enrichment: 'running' })
    case 'enriched':
      return record.enrichment === 'done' ? changed({}) : changed({ enrichment: 'done' }, milestone('enrich_complete'))
    case 'focused':
      if (note.seriesUID === focusedUID) return changed({})
      return changed({ focusedUID: note.seriesUID, switchedAt: record.firstImage ? now : null })
    case 'shown':
      if (!record.firstImage) {
        return changed({ firstImage: true, openSeriesLoaded: record.openSeriesLoaded || record.source === 'file' }, milestone('first_image'))
      }
      if (switchedAt === null || note.seriesUID !== focusedUID) return changed({})
      return changed({ switchedAt: null }, milestone('series_switch', switchedAt))
    case 'loaded': {
      if (record.loadedSeries.has(note.seriesUID)) return changed({})
      const loadedSeries = new Set(record.loadedSeries).add(note.seriesUID)
      if (note.seriesUID !== focusedUID || record.openSeriesLoaded) return changed({ loadedSeries })
      return changed({ loadedSeries, openSeriesLoaded: true }, milestone('open_series_loaded'))
    }
    case 'filled': {
      if (record.fillComplete || record.source !== 'cd') return changed({})
      const { interleave, leftover } = note
      return changed({ fillComplete: true }, milestone('fill_complete', startedAt, { interleave, leftover }))
    }
    case 'waited': {
      const phase = resolveLoadSlowPhase(record)
      if (!phase) return changed({})
      const stall = phase === 'waiting_first_image' ? { stallStage: note.stage ?? ('unknown' as const) } : {}
      return changed({}, { type: 'openSlow', waitedMs: note.ms, phase, loadId: record.epoch, ...contents, ...stall })
    }
  }
}
