/** Without a key in the build nothing else of the statistics is even loaded. */
import { ANALYTICS_PROJECT_KEY } from '#shared/settings/build-settings.ts'

type Analytics = typeof import('./service/analytics.ts')

export const isAnalyticsEnabled = (): boolean => ANALYTICS_PROJECT_KEY !== ''

/** Answers the records and names of all open files, so that no error's text can quote them. */
type OpenFiles = () => Iterable<unknown>

let openFiles: OpenFiles = () => vexa.getPendingAdvancedSession()?.instances ?? []

/** For a page that opens files itself. */
export function keepPrivate(files: OpenFiles): void {
  openFiles = files
}

let started: Promise<Analytics> | undefined

/** Once per page. What is reported before it has loaded is not counted. */
export function startAnalytics(page: 'main' | 'advanced'): void {
  if (!isAnalyticsEnabled() || started) return
  started = import('./service/analytics.ts')
  started.then(({ initAnalytics }) => initAnalytics(page, () => openFiles())).catch((error: unknown) => console.warn('No statistics:', error))
}

/** Gives what is still to be sent a moment before the window goes. */
export async function flushAnalyticsBeforeAppClose(maxWaitMs: number): Promise<void> {
  const analytics = await started?.catch(() => undefined)
  await analytics?.flush(maxWaitMs)
}
