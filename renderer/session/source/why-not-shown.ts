import type { IndexSeries } from '#shared/studies/study-index.ts'
import type { LocalText } from './window-messages.ts'

/** Why no cell can show the series; nothing when one can. Before the headers are read, images count as such. */
export function whyNotShown({ kind, instances }: IndexSeries): LocalText | undefined {
  return kind || instances.some(({ hasPixelData }) => hasPixelData) ? undefined : (t) => t('viewer:viewport.noImages')
}
