/** The states of an update as the user sees them, and which state follows after which event. */
import type { UpdateErrorCode, UpdateNotice } from '#shared/windows/window-records.ts'

export type UpdateState =
  | { readonly kind: 'idle' }
  | { readonly kind: 'available' | 'ready'; readonly version: string }
  | { readonly kind: 'storeAvailable'; readonly version: string; readonly storeUrl: string }
  | {
      readonly kind: 'downloading'
      readonly version: string
      readonly percent: number
      /** The user has closed the dialog and goes on working until the download is complete. */
      readonly isPutAway?: boolean
    }
  | {
      readonly kind: 'error'
      readonly code: UpdateErrorCode
      /** Whether the download itself can be tried again. Otherwise the next try begins with a search for new versions. */
      readonly canRetryDownload: boolean
      readonly version?: string
    }

export type UpdateEvent =
  | { readonly type: 'offered'; readonly notice: UpdateNotice }
  | { readonly type: 'progress'; readonly percent: number }
  | { readonly type: 'downloaded'; readonly version: string }
  | { readonly type: 'failed'; readonly code: UpdateErrorCode }
  /** The host has refused a request, so no further events will follow. */
  | { readonly type: 'refused'; readonly code: UpdateErrorCode; readonly canRetryDownload: boolean }
  | { readonly type: 'downloadStarted' | 'dismissed' }

export const IDLE: UpdateState = { kind: 'idle' }

/** The state that is on screen. */
export const shownOf = (state: UpdateState): UpdateState => (state.kind === 'downloading' && state.isPutAway ? IDLE : state)

const versionOf = (state: UpdateState): string | undefined => ('version' in state ? state.version : undefined)

export function afterUpdateEvent(state: UpdateState, event: UpdateEvent): UpdateState {
  switch (event.type) {
    case 'offered': {
      const { version, channel, storeUrl } = event.notice
      // The program also looks by itself, and may have asked before the user began to download what it then finds.
      if (state.kind === 'downloading' || (state.kind === 'ready' && state.version === version)) return state
      return channel === 'store' && storeUrl ? { kind: 'storeAvailable', version, storeUrl } : { kind: 'available', version }
    }
    case 'downloadStarted':
      if (state.kind !== 'available' && !(state.kind === 'error' && state.canRetryDownload)) return state
      return { kind: 'downloading', version: state.version ?? '…', percent: 0 }
    case 'progress': {
      const known = state.kind === 'available' || state.kind === 'downloading' || state.kind === 'error' ? state.version : undefined
      const next = { kind: 'downloading', version: known ?? (event.percent > 0 ? '…' : ''), percent: event.percent } as const
      return state.kind === 'downloading' ? { ...state, ...next } : next
    }
    case 'downloaded':
      return { kind: 'ready', version: event.version }
    case 'failed': {
      const canRetryDownload = state.kind === 'available' || state.kind === 'downloading' || state.kind === 'ready'
      const version = canRetryDownload ? versionOf(state) : undefined
      return { kind: 'error', code: event.code, canRetryDownload, ...(version && { version }) }
    }
    case 'refused': {
      // An error that is already shown came from the host and names the true reason.
      if (state.kind === 'error') return state
      const version = versionOf(state)
      return { kind: 'error', code: event.code, canRetryDownload: event.canRetryDownload, ...(version && { version }) }
    }
    case 'dismissed':
      return state.kind === 'downloading' ? { ...state, isPutAway: true } : IDLE
  }
}
