/**
 * Notices of the host that can arrive before page code subscribes to them: what an advanced window is to show or holds, requests to
 * rate the program before it closes, problems and analytics events. They are kept until somebody listens.
 */
import { isDiagnosticReasonCode, type DiagnosticIssue } from '#shared/errors/diagnostic-reasons.ts'
import type { HeldWork } from '#shared/windows/held-work.ts'
import type { AdvancedViewerSession, MainAnalyticsEvent } from '#shared/windows/window-records.ts'
import type { CloseRequest } from './channels.ts'
import type { HostConnection, Unsubscribe } from './host-connection.ts'

/** How long a request to close waits for a page that is still starting. */
const CLOSE_RATING_LISTENER_MS = 1500

/** Keeps events until somebody listens. There is one listener at a time. */
function heldEvents<T>(): { deliver(value: T): void; hasListener(): boolean; listen(callback: (value: T) => void): Unsubscribe } {
  const waiting: T[] = []
  let listener: ((value: T) => void) | undefined
  return {
    deliver: (value) => (listener ? listener(value) : void waiting.push(value)),
    hasListener: () => listener !== undefined,
    listen(callback) {
      listener = callback
      for (const value of waiting.splice(0)) callback(value)
      return () => {
        if (listener === callback) listener = undefined
      }
    },
  }
}

function readIssue(payload: unknown): DiagnosticIssue | undefined {
  if (typeof payload !== 'object' || payload === null) return undefined
  const { reason, seriesUID } = payload as { reason?: unknown; seriesUID?: unknown }
  if (!isDiagnosticReasonCode(reason) || (seriesUID !== undefined && typeof seriesUID !== 'string')) return undefined
  return seriesUID ? { reason, seriesUID } : { reason }
}

function readCloseRequest(payload: unknown): CloseRequest | undefined {
  const { requestId, isLast } = (payload ?? {}) as { requestId?: unknown; isLast?: unknown }
  const isNumber = typeof requestId === 'number' && Number.isFinite(requestId) && requestId >= 1
  return isNumber ? { requestId: Math.floor(requestId), isLast: isLast === true } : undefined
}

export function holdNotices(host: HostConnection) {
  let lastSession: AdvancedViewerSession | null = null
  host.subscribe('viewer:initSession', (session) => void (lastSession = session))

  // After the page of a main window has failed, its advanced window is still open.
  const advancedWork = heldEvents<HeldWork>()
  host.subscribe('viewer:advancedWindowWork', advancedWork.deliver)

  const issues = heldEvents<DiagnosticIssue>()
  host.subscribe('diagnostics:noteIssue', (payload) => {
    const issue = readIssue(payload)
    if (issue) issues.deliver(issue)
  })

  const closeRatings = heldEvents<CloseRequest>()
  host.subscribe('app:closeRatingRequest', (payload) => {
    const request = readCloseRequest(payload)
    if (!request) return
    closeRatings.deliver(request)
    // A page that has failed to start must not keep its window from closing.
    const closeAnyway = () => closeRatings.hasListener() || void host.request('app:closeRatingComplete', { requestId: request.requestId })
    setTimeout(closeAnyway, CLOSE_RATING_LISTENER_MS)
  })

  // The host reports the window's opening before the page has set up its analytics.
  const mainEvents = heldEvents<MainAnalyticsEvent>()
  host.subscribe('analytics:mainEvent', mainEvents.deliver)

  return {
    getPendingAdvancedSession: () => lastSession,
    onInitAdvancedSession(callback: (session: AdvancedViewerSession) => void): Unsubscribe {
      if (lastSession) callback(lastSession)
      return host.subscribe('viewer:initSession', callback)
    },
    onAdvancedWindowWork: advancedWork.listen,
    onCloseRatingRequest: (callback: (requestId: number, isLast: boolean) => void): Unsubscribe =>
      closeRatings.listen(({ requestId, isLast }) => callback(requestId, isLast)),
    onDiagnosticIssue: issues.listen,
    onMainAnalyticsEvent: mainEvents.listen,
  }
}
