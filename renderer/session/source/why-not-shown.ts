import type { IndexSeries } from '#shared/studies/study-index.ts'
import type { LocalText } from './window-messages.ts'

/** Says why no cell can show the series. Answers undefined if one can, and before the headers are read. */
export function whyNotShown({ kind, instances }: IndexSeries): LocalText | undefined {
  return kind || instances.some(({ hasPixelData }) => hasPixelData) ? undefined : (t) => t('viewer:viewport.noImages')
}
