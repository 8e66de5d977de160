/**
 * The object that pages call. It forwards to the host and keeps the kinds of notice that page code
 * may subscribe to late: the last advanced-window session, close-rating requests, diagnostic issues, analytics events.
 */
import { isDiagnosticReasonCode, type DiagnosticIssue } from '#shared/errors/diagnostic-reasons.ts'
import type { AdvancedViewerSession, MainAnalyticsEvent } from '#shared/windows/window-records.ts'
import type { EventChannel, Events, FileFilter, RequestArguments, RequestChannel, RequestReply } from './channels.ts'

type Unsubscribe = () => void

/** The wire to the host, whatever carries it. */
export type HostConnection = {
  request<C extends RequestChannel>(channel: C, ...args: RequestArguments<C>): Promise<RequestReply<C>>
  subscribe<C extends EventChannel>(channel: C, listener: (payload: Events[C]) => void): Unsubscribe
  /**
   * Asks for 'fs:grantDroppedPaths' with the real paths of these files, which the host finds itself: a page
   * cannot name them, and a made-up file has none.
   */
  grantDroppedFiles(files: readonly File[]): Promise<RequestReply<'fs:grantDroppedPaths'>>
}

/** How long a request to close waits for a page that is still starting. */
const CLOSE_RATING_LISTENER_MS = 1500

/** One listener at a time; what arrives before it is kept for it. */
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

function readRequestId(payload: unknown): number | undefined {
  const requestId = (payload as { requestId?: unknown } | null)?.requestId
  return typeof requestId === 'number' && Number.isFinite(requestId) && requestId >= 1 ? Math.floor(requestId) : undefined
}

export function createVexa(host: HostConnection) {
  const call =
    <C extends RequestChannel>(channel: C) =>
    (...args: RequestArguments<C>) =>
      host.request(channel, ...args)
  const on =
    <C extends EventChannel>(channel: C) =>
    (callback: (payload: Events[C]) => void) =>
      host.subscribe(channel, callback)

  let lastSession: AdvancedViewerSession | null = null
  host.subscribe('viewer:initSession', (session) => void (lastSession = session))

  const issues = heldEvents<DiagnosticIssue>()
  host.subscribe('diagnostics:noteIssue', (payload) => {
    const issue = readIssue(payload)
    if (issue) issues.deliver(issue)
  })

  const closeRatings = heldEvents<number>()
  host.subscribe('app:closeRatingRequest', (payload) => {
    const requestId = readRequestId(payload)
    if (requestId === undefined) return
    closeRatings.deliver(requestId)
    // A page that never came up must not keep its window open.
    const closeAnyway = () => closeRatings.hasListener() || void host.request('app:closeRatingComplete', { requestId })
    setTimeout(closeAnyway, CLOSE_RATING_LISTENER_MS)
  })

  // The host reports the window's opening before the page has set up its analytics.
  const mainEvents = heldEvents<MainAnalyticsEvent>()
  host.subscribe('analytics:mainEvent', mainEvents.deliver)

  return {
    openFolder: call('dialog:openFolder'),
    openDicomFile: call('dialog:openDicomFile'),
    openZip: call('dialog:openZip'),
    grantDroppedFiles: (files: readonly File[]) => host.grantDroppedFiles(files),
    resolveDropPath: call('fs:resolveDropPath'),
    takePendingShellOpen: call('shell:takePendingOpen'),

    scanFolder: call('dicom:scanFolder'),
    scanFolders: call('dicom:scanFolders'),
    scanFile: call('dicom:scanFile'),
    cancelScan: call('dicom:cancelScan'),
    setCdFocus: (seriesUID: string, index: number) => host.request('cd:setFocus', { seriesUID, index }),
    whenReadFromCd: call('cd:whenRead'),
    getCdFillStatus: call('dicom:getCdFillStatus'),
    registerThumbnailTargets: call('dicom:registerThumbnailTargets'),
    pickCdMount: call('dicom:pickCdMount'),
    prepareDroppedCdMount: call('dicom:prepareDroppedCdMount'),
    scanCdMount: call('dicom:scanCdMount'),

    readFile: call('fs:readFile'),
    readEncapsulatedDocument: call('dicom:readEncapsulatedDocument'),
    readEncapsulatedVideo: call('dicom:readEncapsulatedVideo'),
    readWaveform: call('dicom:readWaveform'),
    readReport: call('dicom:readReport'),
    readKeyObjectRefs: call('dicom:readKeyObjectRefs'),
    readPresentationState: call('dicom:readPresentationState'),

    library: {
      extractZipForOpen: call('zip:extractForOpen'),
      list: call('library:list'),
      record: call('library:record'),
      touch: call('library:touch'),
      toggleFavourite: call('library:toggleFavourite'),
      remove: call('library:remove'),
      resolveScanRoot: call('library:resolveScanRoot'),
      clearHistory: call('library:clearHistory'),
      clearLocalData: call('library:clearLocalData'),
    },
    volumeMeasure: {
      load: call('volumeMeasure:load'),
      apply: call('volumeMeasure:apply'),
    },

    saveExportFile: (data: Uint8Array, defaultName: string, filters: readonly FileFilter[]) =>
      host.request('export:saveFile', { data, defaultName, filters }),
    beginExportSession: call('export:beginSession'),
    writeExportFrame: call('export:writeFrame'),
    writeVideoChunk: call('export:videoChunk'),
    finalizeVideoExport: call('export:finalizeVideo'),
    cancelExportSession: call('export:cancelSession'),
    finalizeZipExport: call('export:finalizeZip'),

    openMprWindow: call('viewer:openMprWindow'),
    openVolume3dWindow: call('viewer:openVolume3dWindow'),
    openSegmentationWindow: call('viewer:openSegmentationWindow'),
    openCurvedMprWindow: call('viewer:openCurvedMprWindow'),
    closeAdvancedWindow: call('viewer:closeAdvancedWindow'),
    pinSeriesPaths: call('cache:pinSeriesPaths'),
    getPendingAdvancedSession: () => lastSession,

    getLocale: call('locale:get'),
    setLocale: call('locale:set'),
    openExternal: call('shell:openExternal'),
    copyImageToClipboard: call('clipboard:writeImage'),
    getMemoryUsage: call('system:memoryUsage'),
    hadPreviousGpuCrash: call('app:hadPreviousGpuCrash'),
    getAppVersion: call('app:getVersion'),
    getAppPlatform: call('app:getPlatform'),
    getOsRelease: call('app:getOsRelease'),
    getDriveKind: call('analytics:driveKind'),
    getOpenReadStats: call('analytics:openReadStats'),
    checkForUpdates: call('app:checkForUpdates'),
    downloadUpdate: call('app:downloadUpdate'),
    installUpdate: call('app:installUpdate'),
    /** Then the window does not close without asking. */
    holdWork: call('app:holdWork'),
    completeCloseRatingRequest: (requestId: number) => host.request('app:closeRatingComplete', { requestId }),

    onScanProgress: on('dicom:scanProgress'),
    onScanPartial: on('dicom:scanPartial'),
    onCdFillProgress: on('dicom:cdFillProgress'),
    onThumbnailSourceReady: on('dicom:thumbnailSourceReady'),
    onShellOpenPath: on('shell:openPath'),
    onUpdateAvailable: on('app:updateAvailable'),
    onUpdateNotAvailable: (callback: () => void) => host.subscribe('app:updateNotAvailable', () => callback()),
    onUpdateDownloadProgress: on('app:updateDownloadProgress'),
    onUpdateDownloaded: on('app:updateDownloaded'),
    onUpdateError: on('app:updateError'),
    onCloseRatingRequest: closeRatings.listen,
    onInitAdvancedSession(callback: (session: AdvancedViewerSession) => void): Unsubscribe {
      if (lastSession) callback(lastSession)
      return host.subscribe('viewer:initSession', callback)
    },
    onAdvancedWindowClosed: (callback: () => void) => host.subscribe('viewer:advancedWindowClosed', () => callback()),
    onDiagnosticIssue: issues.listen,
    onLocalDataCleared: (callback: () => void) => host.subscribe('library:localDataCleared', () => callback()),
    onMainAnalyticsEvent: mainEvents.listen,
  }
}

export type Vexa = ReturnType<typeof createVexa>

declare global {
  /** Set before the page's own scripts run. */
  // oxlint-disable-next-line no-var
  var vexa: Vexa
}
