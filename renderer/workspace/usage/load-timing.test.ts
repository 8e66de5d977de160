/*
 * Feeds lists of notes to `afterNote` and compares its reports, flattened to one line of text. The
 * opening starts at 0 and the notes follow at 1, 2, 3 and so on, so a duration in the expected
 * text is the position of the note that caused it. Only `series_switch` counts from the change of
 * focus instead.
 */
import { expect, it } from 'vitest'
import { afterNote, startOfLoad, type LoadNote } from './load-timing.ts'

const contents = { images: [{ modality: 'CT' }], seriesCount: 2 }
const mix = { hasReport: false, hasVideo: false, hasEcg: false, hasSr: false, hasPr: false, hasKo: false, hasPhases: false }

const scanned: LoadNote = { type: 'scanned', contents, mix }
const shown = (seriesUID: string): LoadNote => ({ type: 'shown', seriesUID })
const focused = (seriesUID: string): LoadNote => ({ type: 'focused', seriesUID })
const loaded = (seriesUID: string): LoadNote => ({ type: 'loaded', seriesUID })
/**
 * Without a stage, the wait for the first image is reported as `unknown`. The other phases carry
 * no stage at all.
 */
const waited: LoadNote = { type: 'waited', ms: 30_000, stage: undefined }
const filled: LoadNote = { type: 'filled', interleave: 3, leftover: 1 }

// In the case with another series, `b` gets the focus at 4. The image of `a` at 5 does not count,
// that of `b` at 6 gives a switch of 2, and its repetition at 7 gives nothing. In the first case
// the last `waited` is silent, because nothing is awaited any more.
it.each<[string, 'folder' | 'file' | 'cd', LoadNote[], string]>([
  ['a folder on its way', 'folder', [waited, scanned, waited, focused('a'), shown('a'), waited, loaded('a'), waited],
    'scanning, openSucceeded 2, waiting_first_image unknown, first_image 5, loading_pixels, open_series_loaded 7'],
  ['headers that come later', 'folder', [scanned, { type: 'enriching' }, shown('a'), focused('a'), loaded('a'), waited, { type: 'enriched' }, { type: 'enriched' }],
    'openSucceeded 1, first_image 3, open_series_loaded 5, enriching, enrich_complete 7'],
  ['a single file is whole with its image', 'file', [scanned, focused('a'), shown('a'), waited], 'openSucceeded 1, first_image 3'],
  ['a disc until it has been read', 'cd', [scanned, focused('a'), shown('a'), loaded('a'), waited, filled, filled, waited],
    'openSucceeded 1, first_image 3, open_series_loaded 4, filling, fill_complete 6'],
  ['another series, once its image is there', 'folder', [scanned, focused('a'), shown('a'), focused('b'), shown('a'), shown('b'), shown('b')],
    'openSucceeded 1, first_image 3, series_switch 2'],
  ['a series is loaded once', 'folder', [scanned, focused('a'), shown('a'), loaded('b'), loaded('a'), loaded('a')],
    'openSucceeded 1, first_image 3, open_series_loaded 5'],
])('%s', (_, source, notes, expected) => {
  // Carried from note to note, since each answer depends on what came before.
  let record = startOfLoad(7, source, 0)
  const told = notes.flatMap((note, index) => {
    const after = afterNote(record, note, index + 1)
    record = after.record
    return after.reports.map((report) => {
      if (report.type === 'openMilestone') return `${report.milestone} ${report.durationMs}`
      if (report.type === 'openSlow') return [report.phase, report.stallStage].filter(Boolean).join(' ')
      return report.type === 'openSucceeded' ? `openSucceeded ${report.durationMs}` : report.type
    })
  })
  expect(told.join(', ')).toBe(expected)
})
