/** Sends a problem that needs no decision of the user to a page, which counts it: that of the window concerned, else the active one. */
import type { DiagnosticReasonCode } from '#shared/errors/diagnostic-reasons.ts'
import { getActiveMainWindow, getMainWindowById } from './window-registry.ts'
import { currentWindowId } from './window-scope.ts'

export function reportMainIssue(reason: DiagnosticReasonCode, seriesUID?: string): void {
  const window = getMainWindowById(currentWindowId()) ?? getActiveMainWindow()
  window?.send('diagnostics:noteIssue', { reason, seriesUID })
}
