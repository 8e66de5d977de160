/** What the host counts goes to a page, which alone speaks with the analytics service. */
import type { MainAnalyticsEvent } from '#shared/windows/window-records.ts'
import { getActiveMainWindow } from '../core/window-registry.ts'

export function sendMainAnalytics(event: MainAnalyticsEvent): void {
  getActiveMainWindow()?.send('analytics:mainEvent', event)
}
