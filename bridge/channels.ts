/**
 * Everything that pages may ask of the host, and everything that the host tells them.
 * The host's handlers and the page's calls both take their types from these two tables.
 */
import type { DiagnosticIssue } from '#shared/errors/diagnostic-reasons.ts'
import type { LibraryEntry, ListedLibraryEntry, ScanRootResult, SourceType, ZipExtractionResult } from '#shared/studies/library-records.ts'
import type { ListedObject } from '#shared/images/listed-object.ts'
import type { HeldWork } from '#shared/windows/held-work.ts'
import type { Locale } from '#shared/windows/locale.ts'
import { MAX_PATH_CHARS } from '#shared/settings/limits.ts'
import type {
  EcgWaveformResult, EncapsulatedDocumentResult, EncapsulatedVideoResult, KeyObjectRefsResult, PresentationStateRecord,
  StructuredReportResult,
} from '#shared/dicom/object-records.ts'
import type { CdFillRow, CdFillStatus, CdOpenResult, OpenReadStats, ScanPartial, ScanProgress, ScanResult } from '#shared/studies/scan-records.ts'
import type { UnsavedChange, VolumeMeasurementsLoad, VolumeResultRecord, VolumeStoreOp, VolumeStoreReply } from '#shared/lesions/volume-records.ts'
import type {
  AdvancedViewerSession, DropGrant, KeptStudy, MainAnalyticsEvent, MemoryUsageSnapshot, OpenDialogResult, OpenStudy, OpenWindowReply,
  UpdateErrorCode, UpdateNotice,
} from '#shared/windows/window-records.ts'

type ReadFileContext = { readonly generation: number; readonly seriesUID?: string; readonly listed: ListedObject }
export type FileFilter = { readonly name: string; readonly extensions: readonly string[] }
export type ClipboardReply = { readonly ok: true } | { readonly ok: false; readonly error: 'empty' | 'decode' | 'write' }

export type SaveExportReply =
  | { readonly ok: true; readonly filePath: string }
  | { readonly ok: false; readonly canceled: true }
  | { readonly ok: false; readonly error: string }

type Requests = {
  'dialog:openFolder': () => OpenDialogResult
  'dialog:openDicomFile': () => OpenDialogResult
  'dialog:openZip': () => OpenDialogResult
  'fs:grantDroppedPaths': (paths: readonly string[]) => readonly DropGrant[]
  'fs:resolveDropPath': (path: string) => { ok: true; path: string; kind: DropGrant['kind'] } | { ok: false }
  'shell:takePendingOpen': () => string | undefined
  'shell:keepStudy': (study: OpenStudy | null) => void
  'shell:takeKeptStudy': () => KeptStudy | null

  'dicom:scanFolder': (folder: string) => ScanResult
  'dicom:scanFolders': (folders: readonly string[]) => ScanResult
  'dicom:scanFile': (file: string) => ScanResult
  'dicom:cancelScan': () => void
  /** Asks for what the scan could not list because it was incomplete. What is whole by now follows as a partial result. */
  'dicom:readIncompleteFiles': () => void
  'cd:setFocus': (focus: { seriesUID: string; index: number }) => { ok: boolean }
  /** Settles once the host has read the file in its own order. To ask for the file itself would hold up what the user waits for. */
  'cd:whenRead': (path: string) => void
  'dicom:getCdFillStatus': () => CdFillStatus
  'dicom:registerThumbnailTargets': (paths: readonly string[]) => { ok: true } | { ok: false; error: string }
  'dicom:pickCdMount': () => CdOpenResult
  'dicom:prepareDroppedCdMount': (path: string) => CdOpenResult
  'dicom:scanCdMount': (mountPath: string) => CdOpenResult

  'fs:readFile': (path: string, context: ReadFileContext) => Uint8Array
  /** Asked about a file of which no picture could be made. If it has grown since, it can be read anew. */
  'fs:hasGrown': (path: string, length: number) => boolean
  'dicom:readEncapsulatedDocument': (path: string, listed: ListedObject) => EncapsulatedDocumentResult
  'dicom:readEncapsulatedVideo': (path: string, listed: ListedObject) => EncapsulatedVideoResult
  'dicom:readWaveform': (path: string, listed: ListedObject) => EcgWaveformResult
  'dicom:readReport': (path: string, listed: ListedObject) => StructuredReportResult
  'dicom:readKeyObjectRefs': (path: string, listed: ListedObject) => KeyObjectRefsResult
  'dicom:readPresentationState': (path: string, listed: ListedObject) => PresentationStateRecord

  'zip:extractForOpen': (zipPath: string) => ZipExtractionResult
  'library:list': () => readonly ListedLibraryEntry[]
  'library:record': (source: { sourceType: SourceType; sourcePath: string; displayName?: string }) => LibraryEntry
  'library:touch': (id: string) => LibraryEntry | null
  'library:toggleFavourite': (id: string) => { ok: true; entry: LibraryEntry } | { ok: false; code: 'FAVOURITE_LIMIT' }
  'library:remove': (id: string) => void
  'library:resolveScanRoot': (id: string) => ScanRootResult
  'library:clearHistory': () => void
  'library:clearLocalData': () => { ok: boolean }
  /** These four take the key of a study, so that nobody gets another patient's lesions. */
  'volumeMeasure:load': (studyKey: string) => VolumeMeasurementsLoad
  'volumeMeasure:apply': (studyKey: string, op: VolumeStoreOp) => VolumeStoreReply
  'volumeMeasure:loadUnsaved': (studyKey: string) => readonly VolumeResultRecord[]
  'volumeMeasure:keepUnsaved': (studyKey: string, change: UnsavedChange) => void

  /** With a `sessionId` of the page's choice, 'export:cancelSession' ends the saving. */
  'export:saveFile': (file: { data: Uint8Array; defaultName: string; filters: readonly FileFilter[]; sessionId?: string }) => SaveExportReply
  'export:beginSession': () => string
  'export:writeFrame': (frame: { sessionId: string; fileName: string; data: Uint8Array }) => void
  'export:videoChunk': (chunk: { sessionId: string; position: number; data: Uint8Array }) => void
  'export:finalizeVideo': (sessionId: string, file: { defaultName: string; filters: readonly FileFilter[] }) => SaveExportReply
  'export:cancelSession': (sessionId: string) => void
  'export:finalizeZip': (zip: { sessionId: string; defaultName: string }) =>
    { ok: true } | { ok: false; canceled: true } | { ok: false; error: string }

  'viewer:openMprWindow': (session: AdvancedViewerSession) => OpenWindowReply
  'viewer:openVolume3dWindow': (session: AdvancedViewerSession) => OpenWindowReply
  'viewer:openSegmentationWindow': (session: AdvancedViewerSession) => OpenWindowReply
  'viewer:openCurvedMprWindow': (session: AdvancedViewerSession) => OpenWindowReply
  'viewer:closeAdvancedWindow': () => { ok: true }
  'cache:pinSeriesPaths': (paths: readonly string[]) => { ok: boolean }

  'locale:get': () => Locale
  'locale:set': (locale: Locale) => Locale
  'shell:openExternal': (address: string) => boolean
  'clipboard:writeImage': (png: Uint8Array) => ClipboardReply
  'system:memoryUsage': () => MemoryUsageSnapshot
  'app:hadPreviousGpuCrash': () => boolean
  'app:getVersion': () => string
  'app:getPlatform': () => string
  'app:getOsRelease': () => string
  'analytics:driveKind': (path: string) => string
  'analytics:openReadStats': () => OpenReadStats
  'app:checkForUpdates': () => { status: string; [field: string]: unknown }
  'app:downloadUpdate': () => { ok: boolean; [field: string]: unknown }
  'app:installUpdate': () => { ok: boolean; [field: string]: unknown }
  'app:holdWork': (held: HeldWork) => void
  'app:workInOtherWindows': () => HeldWork
  'app:closeRatingComplete': (reply: { requestId: number }) => { ok: true }
  'app:closeCancelled': (requestId: number) => void
}

/** The most that one request may hold. */
export type RequestLimits = {
  /** The longest text. */
  readonly textChars: number
  /** All members of all lists and records together. */
  readonly values: number
  /** Whether it may hold bytes. Their number is limited by the connection. */
  readonly bytes: boolean
}

/** Most requests carry a path or an identifier, or a list of them. */
export const USUAL_LIMITS: RequestLimits = { textChars: MAX_PATH_CHARS, values: 20_000, bytes: false }

/** These requests carry all that the headers of a whole series say. */
const SERIES = { textChars: 1024 * 1024, values: 2_000_000 }
/**
 * The largest lesion that can be drawn: 2,000 slices, each of 500 rows of pixels that are divided by eight, with several spans in
 * each row. The file of a study holds less, which its store says with a reason that the page can show.
 */
const LESIONS = { values: 50_000_000 }
const FILE = { bytes: true }

/** The limits of the channels that carry more: as much as the user can make, choose or drop. */
export const REQUEST_LIMITS: { readonly [C in RequestChannel]?: Partial<RequestLimits> } = {
  'fs:grantDroppedPaths': { values: 2_000_000 },
  'viewer:openMprWindow': SERIES,
  'viewer:openVolume3dWindow': SERIES,
  'viewer:openSegmentationWindow': SERIES,
  'viewer:openCurvedMprWindow': SERIES,
  'volumeMeasure:apply': LESIONS,
  'volumeMeasure:keepUnsaved': LESIONS,
  // The address of a mail to the support holds the whole text of the mail.
  'shell:openExternal': { textChars: 64 * 1024 },
  'clipboard:writeImage': FILE,
  'export:saveFile': FILE,
  'export:writeFrame': FILE,
  'export:videoChunk': FILE,
}

/** The user wants to close a main window. Only in the last one is he asked for a rating. */
export type CloseRequest = { readonly requestId: number; readonly isLast: boolean }

export type Events = {
  'dicom:scanProgress': ScanProgress
  'dicom:scanPartial': ScanPartial
  'dicom:cdFillProgress': readonly CdFillRow[]
  'dicom:thumbnailSourceReady': { readonly filePath: string }
  'shell:openPath': string
  'app:updateAvailable': UpdateNotice
  'app:updateNotAvailable': void
  'app:updateDownloadProgress': { readonly percent: number }
  'app:updateDownloaded': { readonly version: string }
  'app:updateError': { readonly message: string; readonly code: UpdateErrorCode }
  'app:closeRatingRequest': CloseRequest
  'viewer:initSession': AdvancedViewerSession
  'viewer:advancedWindowClosed': void
  /** Tells a main window what the user has made in its advanced window. */
  'viewer:advancedWindowWork': HeldWork
  /** Tells an advanced window that the user wants to close it. */
  'viewer:closeAsked': void
  'diagnostics:noteIssue': DiagnosticIssue
  'library:localDataCleared': void
  /**
   * A file was not given to a page: it holds another object than the one listed, or all that lay beside it is gone, too. With 'back'
   * the files can be had again.
   */
  'fs:sourceChanged': 'replaced' | 'gone' | 'back'
  'analytics:mainEvent': MainAnalyticsEvent
}

export type RequestChannel = keyof Requests
export type EventChannel = keyof Events
export type RequestArguments<C extends RequestChannel> = Parameters<Requests[C]>
export type RequestReply<C extends RequestChannel> = ReturnType<Requests[C]>
