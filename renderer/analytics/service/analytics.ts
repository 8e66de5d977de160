/** Collects and sends the statistics of one page, from its start to its end. */
import { DESKTOP_ANALYTICS_RELAY, resolveDistributionChannel } from '#shared/settings/build-settings.ts'
import { pageLocale, pause } from '../../ui/index.ts'
import { createCollector, type Collector } from '../collect/collector.ts'
import { onUsageReport, reportUsage } from '../collect/usage-reports.ts'
import { collectDeviceCapabilities } from '../device/device-capabilities.ts'
import { admit, type EventName } from '../events/event-table.ts'
import { setOpenFiles } from '../events/private-words.ts'
import { noticeAccepted } from './notice-accepted.ts'
import { SESSION_EVENT_CAP } from './session-event-cap.ts'
import type { startClient } from './client.ts'
import { consumeFreshInstall, getOrCreateInstallId } from './install-id.ts'

/** The code of the service's client is loaded only after this time, so that it does not delay the first image. */
const LOAD_AFTER_MS = 5000
const IDLE_LIMIT_MS = 5000
const SESSION_STARTED_KEY = 'orvelle.analytics.sessionStarted'

type Client = ReturnType<typeof startClient>

let client: Client | undefined
/** Events that were captured before the client has loaded. */
const waiting: ((client: Client) => void)[] = []
let sessionEventCount = 0
let collector: Collector | undefined

function safeCapture(name: EventName, given: Readonly<Record<string, unknown>> = {}): void {
  // This must happen now: the text of an error may quote files that are no longer open when the event is sent.
  const properties = admit(name, given)
  if (!properties || sessionEventCount >= SESSION_EVENT_CAP) return
  sessionEventCount++
  const timestamp = new Date()
  if (client) client.capture(name, properties)
  else waiting.push((loaded) => loaded.capture(name, properties, { timestamp }))
}

/** Answers true once for each window, even if its page is reloaded. */
function isNewSession(): boolean {
  try {
    if (sessionStorage.getItem(SESSION_STARTED_KEY)) return false
    sessionStorage.setItem(SESSION_STARTED_KEY, '1')
  } catch {
    // Without storage, every page counts as a new session.
  }
  return true
}

async function loadClient(): Promise<void> {
  const [{ startClient }, app_version, platform] = await Promise.all([import('./client.ts'), vexa.getAppVersion(), vexa.getAppPlatform()])
  const distribution = resolveDistributionChannel()
  client = startClient(getOrCreateInstallId(), { app_version, platform, app_locale: pageLocale(), distribution })
  for (const capture of waiting.splice(0)) capture(client)
}

let loading: Promise<void> | undefined
const load = () => (loading ??= loadClient())

const idle = () => new Promise<void>((resolve) => void requestIdleCallback(() => resolve(), { timeout: IDLE_LIMIT_MS }))

export async function initAnalytics(page: 'main' | 'advanced', openFiles: () => Iterable<unknown>): Promise<void> {
  setOpenFiles(openFiles)
  const own = createCollector(safeCapture, pageLocale)
  collector = own
  onUsageReport((report) => {
    try {
      own.take(report)
    } catch (error) {
      // A feature must not fail because its report could not be counted.
      console.warn('Not counted:', error)
    }
  })
  if (page === 'main') {
    vexa.onMainAnalyticsEvent((event) => reportUsage({ type: 'hostEvent', event }))
    window.addEventListener('pagehide', () => own.end())
  }
  // Until then the events wait in this page, and are gone with it.
  await noticeAccepted
  if (page === 'main') {
    getOrCreateInstallId()
    if (consumeFreshInstall()) safeCapture('app_installed')
    if (isNewSession()) safeCapture('app_started')
  }
  await pause(LOAD_AFTER_MS)
  await idle()
  await load()
  if (page !== 'main') return
  await idle()
  safeCapture('device_capabilities', await collectDeviceCapabilities())
}

/**
 * Settles when a request that the page sends as its last one has reached the relay or has failed. Only requests that
 * are sent after this call count.
 */
function nextDelivery(): Promise<void> {
  return new Promise((resolve) => {
    const observer = new PerformanceObserver((list) => {
      const isOurs = ({ name, initiatorType }: PerformanceResourceTiming) => initiatorType === 'beacon' && name.startsWith(DESKTOP_ANALYTICS_RELAY)
      if ((list.getEntries() as PerformanceResourceTiming[]).some(isOurs)) resolve()
    })
    observer.observe({ type: 'resource' })
  })
}

async function sendRest(): Promise<void> {
  await load()
  collector?.end()
  const delivery = nextDelivery()
  await client!.shutdown()
  await delivery
}

/** Settles once the relay has the summary and all waiting events, or the time is over. */
export const flush = (maxWaitMs: number): Promise<void> => Promise.race([pause(maxWaitMs), sendRest()])
