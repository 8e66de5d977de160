/** Problems that the user is not asked about are counted by a page: that of the window they arose in, if it has one. */
import type { DiagnosticReasonCode } from '#shared/errors/diagnostic-reasons.ts'
import { getActiveMainWindow, getMainWindowById } from './window-registry.ts'
import { currentWindowId } from './window-scope.ts'

export function reportMainIssue(reason: DiagnosticReasonCode, seriesUID?: string): void {
  const window = getMainWindowById(currentWindowId()) ?? getActiveMainWindow()
  window?.send('diagnostics:noteIssue', { reason, seriesUID })
}
