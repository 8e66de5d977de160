/** Problems that the user is not asked about; start-up installs what carries them to a page. */
import type { DiagnosticReasonCode } from '#shared/diagnostic-reasons.ts'

type Reporter = (reason: DiagnosticReasonCode, seriesUID?: string) => void

let reporter: Reporter | undefined

export function setMainIssueReporter(next: Reporter): void {
  reporter = next
}

export function reportMainIssue(reason: DiagnosticReasonCode, seriesUID?: string): void {
  try {
    reporter?.(reason, seriesUID)
  } catch {
    // Counting a problem must never cause one.
  }
}
