/** Starts the statistics. Without a key in the build their code is not even loaded. */
import { ANALYTICS_PROJECT_KEY } from '#shared/settings/build-settings.ts'
import { isNoticeAccepted } from './service/notice-accepted.ts'

type Analytics = typeof import('./service/analytics.ts')

export const isAnalyticsEnabled = (): boolean => ANALYTICS_PROJECT_KEY !== ''

/** Answers the records and names of all open files, which no error's text may quote. */
type OpenFiles = () => Iterable<unknown>

let openFiles: OpenFiles = () => vexa.getPendingAdvancedSession()?.instances ?? []

/** Called by a page that opens files itself. */
export function keepPrivate(files: OpenFiles): void {
  openFiles = files
}

let started: Promise<Analytics> | undefined

/** Must be called once per page. Reports that come before the code has loaded are not counted. */
export function startAnalytics(page: 'main' | 'advanced'): void {
  if (!isAnalyticsEnabled() || started) return
  started = import('./service/analytics.ts')
  started.then(({ initAnalytics }) => initAnalytics(page, () => openFiles())).catch((error: unknown) => console.warn('No statistics:', error))
}

/** Gives the events that have not been sent yet a moment before the window closes. */
export async function flushAnalyticsBeforeAppClose(maxWaitMs: number): Promise<void> {
  if (!isNoticeAccepted()) return
  const analytics = await started?.catch(() => undefined)
  await analytics?.flush(maxWaitMs)
}
