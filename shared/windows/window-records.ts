import type { ADVANCED_WINDOW_KINDS } from './advanced-window-kinds.ts'
import type { FrameReference } from '../dicom/object-records.ts'
import type { Vector3 } from '../geometry/vectors.ts'
import type { InstanceRecord } from '../images/instance-record.ts'
import type { SourceType } from '../studies/library-records.ts'

/** The centre and the width of a window. Both are whole numbers, unless the window is narrow. */
export type VoiWindow = { readonly wl: number; readonly ww: number }

export type AdvancedWindowKind = keyof typeof ADVANCED_WINDOW_KINDS

export type LayoutPreset = '1x1' | '2x1' | '2x2' | '1x3'

/** The slice and the window that the main window showed, so that an advanced window starts with them. */
type StackSnapshot = {
  readonly seriesInstanceUID: string
  /** The number of the slice, counted from 1. */
  readonly sliceIndex: number
  readonly voi: VoiWindow
  /** Set if the window is for the whole volume. Otherwise it is that of the image on screen, and others of the series may have their own. */
  readonly suitsVolume?: true
  /** The point of the patient in the middle of the picture. Absent where the file does not say how its image lies in the patient. */
  readonly point?: Vector3
}

export type AdvancedViewerSession = {
  readonly kind: AdvancedWindowKind
  readonly seriesInstanceUID: string
  readonly modality: string
  readonly instances: readonly InstanceRecord[]
  readonly stackSnapshot?: StackSnapshot
  /** Whose images these are: for the title of the window, and for the images, which bear no names unless the user wants that. */
  readonly labels?: { readonly title: string; readonly phase?: string; readonly onImage: readonly string[] }
  /**
   * True for a message that completes the series on screen without the user's having asked for it. The advanced window
   * then stays where it is.
   */
  readonly isUnasked?: boolean
}

/** A folder, file, archive or disc, as the user chose it. */
export type OpenedSource = { readonly kind: SourceType; readonly path: string }

/** What the user has opened, and how its series stand in the window. */
export type OpenStudy = {
  /** More than one where several folders and archives were opened together. */
  readonly sources: readonly OpenedSource[]
  readonly layoutPreset: LayoutPreset
  /** All slots. Those that the layout hides are the last ones. */
  readonly slotOrder: readonly number[]
  readonly activeSlot: number
  /** The UID of the series in each slot, and null for an empty slot. */
  readonly series: readonly (string | null)[]
  /** The image at which the user was in each slot. Null where he has not left the first one. */
  readonly images: readonly (FrameReference | null)[]
}

/** What the page of a main window is to go on with after the one before it has failed. */
export type KeptStudy =
  | { readonly hasFailedAgain: false; readonly study: OpenStudy; readonly advancedWindow: AdvancedViewerSession | null }
  /** The page before had been given its study back, and has not stood for long with it. */
  | { readonly hasFailedAgain: true }

export type OpenWindowReply = { readonly ok: true } | { readonly ok: false; readonly reason: string }

export type OpenDialogResult =
  | { readonly canceled: true }
  | { readonly canceled: false; readonly folderPath: string }
  | { readonly canceled: false; readonly filePath: string }
  | { readonly canceled: false; readonly zipPath: string }

export type DropGrant = { readonly path: string; readonly kind: 'directory' | 'file' }

/** All figures in bytes. */
export type MemoryUsageSnapshot = {
  readonly rss: number
  readonly heapUsed: number
  readonly systemTotal: number
  readonly systemFree?: number
  readonly appRss?: number
}

export type UpdateNotice = { readonly version: string; readonly channel?: 'store'; readonly storeUrl?: string }

export type UpdateErrorCode = 'checksum' | 'publisher' | 'verify_failed' | 'cancelled' | 'disk' | 'network' | 'other'

export type WindowsBucket = '1' | '2' | '3-4' | '5+'
export type DurationBucket = '<1s' | '1-3s' | '3-10s' | '10-30s' | '30s+'
export type SessionAgeBucket = '<1m' | '1-10m' | '10-60m' | '1h+'
export type ExitHint =
  | 'renderer_crash' | 'gpu_crash' | 'os_shutdown' | 'update_install'
  | 'close_hang' | 'died_asleep' | 'died_running' | 'unknown'

export type PreviousRunSummary = {
  readonly windows_bucket: WindowsBucket
  readonly hung_at_exit: boolean
  readonly session_age_bucket: SessionAgeBucket
  readonly exit_hint: ExitHint
}

/** These events hold counts and values from fixed lists only: never a path, an identifier or free text. */
export type MainAnalyticsEvent =
  | {
      readonly type: 'app_error'
      readonly area: 'render_process' | 'gpu'
      readonly error_class: 'Error'
      readonly code: 'render_process_gone' | 'child_process_gone'
    }
  | {
      readonly type: 'update_event'
      readonly stage: 'available' | 'downloaded' | 'failed' | 'installed'
      readonly code: 'none' | UpdateErrorCode
    }
  | {
      readonly type: 'window_health'
      readonly event: 'opened'
      readonly windows_bucket: WindowsBucket
      readonly window_index: 'first' | 'additional'
      readonly via: 'open_with' | 'shortcut'
      readonly start_ms_bucket: DurationBucket
    }
  | {
      readonly type: 'window_health'
      readonly event: 'hang'
      readonly windows_bucket: WindowsBucket
      readonly hang_ms_bucket: DurationBucket
    }
  | ({ readonly type: 'window_health'; readonly event: 'previous_unclean' } & PreviousRunSummary)
