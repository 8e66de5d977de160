/** The host sends its analytics events to a page, because only pages are connected to the analytics service. */
import type { MainAnalyticsEvent } from '#shared/windows/window-records.ts'
import { getActiveMainWindow } from '../core/window-registry.ts'

export function sendMainAnalytics(event: MainAnalyticsEvent): void {
  getActiveMainWindow()?.send('analytics:mainEvent', event)
}
