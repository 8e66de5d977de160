/** What the window does with its source right now, in words. */
import { useTranslation } from 'react-i18next'
import type { SourceType } from '#shared/studies/library-records.ts'
import { useScanSession, type ScanSessionState } from '../../session/index.ts'

/** Before and after there is something to look at. */
const ACTIVITIES = {
  folder: ['scan.scanningFolder', 'scan.scanningFolderPartial'],
  cd: ['scan.readingCd', 'scan.readingCdPartial'],
  zip: ['scan.scanningZip', 'scan.scanningZip'],
  file: ['scan.scanningFile', 'scan.scanningFile'],
} as const satisfies Record<SourceType, readonly [string, string]>

function activityOf({ scanSource, scanEnriching, scan }: ScanSessionState) {
  const hasImages = scanEnriching || (scan?.displayableFiles ?? 0) > 0
  return ACTIVITIES[scanSource ?? 'folder'][hasImages ? 1 : 0]
}

export function useScanActivity(): string {
  const { t } = useTranslation()
  return t(useScanSession(activityOf))
}
