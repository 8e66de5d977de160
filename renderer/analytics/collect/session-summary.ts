/** Sums up how a window was used from its start to its end. */
import { bucketDurationMs, bucketSmallChanges, bucketStudiesOpened } from '../events/buckets.ts'
import type { EventProperties } from '../events/event-table.ts'
import type { UsageReport } from './usage-reports.ts'

type Layout = EventProperties<'session_end'>['layout_most_used']

type SessionStats = {
  readonly studiesOpened: number
  readonly layoutUses: Readonly<Record<Layout, number>>
  readonly themeChanges: number
  readonly languageChanges: number
  readonly helpOpened: boolean
  readonly reportIssueOpened: boolean
  readonly shortcutHelpOpened: boolean
  readonly sidebarPinned: boolean
}

export const emptyStats: SessionStats = {
  studiesOpened: 0,
  layoutUses: { '1x1': 0, '2x1': 0, '2x2': 0, '1x3': 0 },
  themeChanges: 0,
  languageChanges: 0,
  helpOpened: false,
  reportIssueOpened: false,
  shortcutHelpOpened: false,
  sidebarPinned: true,
}

/** Adds a report to the summary. For reports that the summary leaves out, it answers the object that it was given. */
export function afterReport(stats: SessionStats, report: UsageReport): SessionStats {
  switch (report.type) {
    case 'openStarted':
      return { ...stats, studiesOpened: stats.studiesOpened + 1 }
    case 'layoutUsed':
      return { ...stats, layoutUses: { ...stats.layoutUses, [report.layout]: stats.layoutUses[report.layout] + 1 } }
    case 'themeChanged':
      return { ...stats, themeChanges: stats.themeChanges + 1 }
    case 'languageChanged':
      return { ...stats, languageChanges: stats.languageChanges + 1 }
    case 'helpOpened':
    case 'reportIssueOpened':
    case 'shortcutHelpOpened':
      return { ...stats, [report.type]: true }
    case 'sidebarPinned':
      return { ...stats, sidebarPinned: report.isPinned }
    default:
      return stats
  }
}

export function sessionSummary(stats: SessionStats, durationMs: number): EventProperties<'session_end'> {
  // Of two layouts that were used equally often, the one with fewer cells counts.
  const [mostUsed] = (Object.entries(stats.layoutUses) as [Layout, number][]).toSorted(([, a], [, b]) => b - a)
  return {
    session_duration_bucket: bucketDurationMs(durationMs),
    studies_opened_bucket: bucketStudiesOpened(stats.studiesOpened),
    layout_most_used: mostUsed![0],
    theme_changes_bucket: bucketSmallChanges(stats.themeChanges),
    language_changes_bucket: bucketSmallChanges(stats.languageChanges),
    help_opened: stats.helpOpened,
    report_issue_opened: stats.reportIssueOpened,
    shortcut_help_opened: stats.shortcutHelpOpened,
    sidebar_pinned: stats.sidebarPinned,
  }
}
