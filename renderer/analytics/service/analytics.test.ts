import { expect, it, vi } from 'vitest'
import { reportUsage } from '../collect/usage-reports.ts'

const captured: string[] = []
vi.mock('./client.ts', () => ({ startClient: () => ({ capture: (name: string) => void captured.push(name), shutdown: async () => {} }) }))

it('sends three hundred events of a page and no more', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('vexa', { onMainAnalyticsEvent: () => {}, getAppVersion: async () => '1.5.0', getAppPlatform: async () => 'linux' })
  const { flush, initAnalytics } = await import('./analytics.ts')
  // Not awaited, since it pauses for the notice and for timers. Its listener for reports is
  // registered before its first await, so the loop below is counted.
  void initAnalytics('main', () => [])
  for (let count = 0; count < 400; count++) reportUsage({ type: 'featureUsed', feature: 'mpr' })
  const flushed = flush(1500)
  await vi.advanceTimersByTimeAsync(1500)
  await flushed
  expect(captured).toHaveLength(300)
  vi.useRealTimers()
  vi.unstubAllGlobals()
})
