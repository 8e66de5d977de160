/** Says in words what the window is doing with its source. */
import { useTranslation } from 'react-i18next'
import type { SourceType } from '#shared/studies/library-records.ts'
import { useScanSession, type ScanSessionState } from '../../session/index.ts'

/** The texts before the first image has been found, and after. */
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
