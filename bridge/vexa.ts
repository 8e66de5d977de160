/** The object through which pages call the host and subscribe to its notices. */
import type { EventChannel, Events, FileFilter, RequestArguments, RequestChannel } from './channels.ts'
import { holdNotices } from './held-notices.ts'
import type { HostConnection } from './host-connection.ts'

export function createVexa(host: HostConnection) {
  const call =
    <C extends RequestChannel>(channel: C) =>
    (...args: RequestArguments<C>) =>
      host.request(channel, ...args)
  const on =
    <C extends EventChannel>(channel: C) =>
    (callback: (payload: Events[C]) => void) =>
      host.subscribe(channel, callback)

  return {
    ...holdNotices(host),

    openFolder: call('dialog:openFolder'),
    openDicomFile: call('dialog:openDicomFile'),
    openZip: call('dialog:openZip'),
    grantDroppedFiles: (files: readonly File[]) => host.grantDroppedFiles(files),
    resolveDropPath: call('fs:resolveDropPath'),
    takePendingShellOpen: call('shell:takePendingOpen'),
    /** What is to come back should the page fail; null when nothing is open. */
    keepStudy: call('shell:keepStudy'),
    /** Answers what `keepStudy` was given, once, to the page that replaces a failed one. */
    takeKeptStudy: call('shell:takeKeptStudy'),

    scanFolder: call('dicom:scanFolder'),
    scanFolders: call('dicom:scanFolders'),
    scanFile: call('dicom:scanFile'),
    cancelScan: call('dicom:cancelScan'),
    readIncompleteFiles: call('dicom:readIncompleteFiles'),
    setCdFocus: (seriesUID: string, index: number) => host.request('cd:setFocus', { seriesUID, index }),
    whenReadFromCd: call('cd:whenRead'),
    getCdFillStatus: call('dicom:getCdFillStatus'),
    registerThumbnailTargets: call('dicom:registerThumbnailTargets'),
    pickCdMount: call('dicom:pickCdMount'),
    prepareDroppedCdMount: call('dicom:prepareDroppedCdMount'),
    scanCdMount: call('dicom:scanCdMount'),

    readFile: call('fs:readFile'),
    hasFileGrown: call('fs:hasGrown'),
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
    unsavedLesions: {
      load: call('volumeMeasure:loadUnsaved'),
      keep: call('volumeMeasure:keepUnsaved'),
    },

    saveExportFile: (data: Uint8Array, defaultName: string, filters: readonly FileFilter[], sessionId?: string) =>
      host.request('export:saveFile', { data, defaultName, filters, sessionId }),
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
    /** As long as the page holds any work, it is asked before its window closes. */
    holdWork: call('app:holdWork'),
    /** What the other main windows hold, each with its window for MPR, 3-D or curved MPR. */
    workInOtherWindows: call('app:workInOtherWindows'),
    completeCloseRatingRequest: (requestId: number) => host.request('app:closeRatingComplete', { requestId }),
    /** The user was asked about work that he would lose, and has decided to stay. */
    cancelClose: call('app:closeCancelled'),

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
    onAdvancedWindowClosed: (callback: () => void) => host.subscribe('viewer:advancedWindowClosed', () => callback()),
    onCloseAsked: (callback: () => void) => host.subscribe('viewer:closeAsked', () => callback()),
    onSourceChanged: on('fs:sourceChanged'),
    onLocalDataCleared: (callback: () => void) => host.subscribe('library:localDataCleared', () => callback()),
  }
}

export type Vexa = ReturnType<typeof createVexa>

declare global {
  /** Set before the page's own scripts run. */
  // oxlint-disable-next-line no-var
  var vexa: Vexa
}
