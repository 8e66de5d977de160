/** Makes events of what features report, and sends those that say something new. */
import type { Locale } from '#shared/windows/locale.ts'
import type { EventName } from '../events/event-table.ts'
import { createLimits } from './event-limits.ts'
import { afterOpenRead, afterOpenStarted, NOTHING_OPENED } from './open-speed.ts'
import { openingEvent } from './opening-events.ts'
import { afterReport, emptyStats, sessionSummary } from './session-summary.ts'
import type { UsageReport } from './usage-reports.ts'
import { featureEvent } from './feature-events.ts'

type Send = (name: EventName, properties: Readonly<Record<string, unknown>>) => void

export type Collector = {
  take(report: UsageReport): void
  /** Sends the summary of the session. Only the first call does. */
  end(): void
}

export function createCollector(send: Send, locale: () => Locale, now: () => number = Date.now): Collector {
  const startedAt = now()
  const allows = createLimits(now)
  let stats = emptyStats
  let open = NOTHING_OPENED
  let launch: Extract<UsageReport, { type: 'openAsked' }>['launch'] = 'menu'

  const take = (report: UsageReport) => {
    stats = afterReport(stats, report)
    if (report.type === 'openAsked') launch = report.launch
    if (report.type === 'openStarted') open = afterOpenStarted(launch, report)
    if (report.type === 'openRead') open = afterOpenRead(open, report)
    if (report.type === 'exportResult' && report.result === 'ok') take({ type: 'featureUsed', feature: 'export', exportKind: report.kind })
    // A disc that cannot be opened is counted as such, though it was looked for before anything of it was opened.
    const source = report.type === 'openFailed' && report.disc ? 'cd' : open.source
    const outgoing = featureEvent(report, locale()) ?? (source && openingEvent(report, source, open.speed))
    if (outgoing && allows(outgoing.limits)) send(outgoing.name, outgoing.properties)
  }
  return {
    take,
    end() {
      if (allows([{ key: 'session_end', times: 1 }])) send('session_end', sessionSummary(stats, now() - startedAt))
    },
  }
}
