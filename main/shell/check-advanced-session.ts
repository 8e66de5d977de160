/** Checks what a page wants an advanced window to show. */
import { advancedWindowKinds } from '#shared/windows/advanced-window-kinds.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { MAX_SESSION_INSTANCES } from '#shared/settings/limits.ts'
import { isPlainRecord } from '#shared/plain-record.ts'
import type { AdvancedViewerSession } from '#shared/windows/window-records.ts'

type SessionCheck =
  | { readonly ok: true; readonly session: AdvancedViewerSession }
  | { readonly ok: false; readonly reason: string }

function isInstance(value: unknown): value is InstanceRecord {
  return isPlainRecord(value) && typeof value.filePath === 'string' && value.filePath.trim() !== '' && typeof value.hasPixelData === 'boolean'
}

function isSnapshot(value: unknown): boolean {
  return (
    isPlainRecord(value) && typeof value.seriesInstanceUID === 'string' && typeof value.sliceIndex === 'number' && isPlainRecord(value.voi)
  )
}

function areLabels(value: unknown): boolean {
  return isPlainRecord(value) && Array.isArray(value.onImage) && [value.title, value.phase ?? '', ...value.onImage].every((text) => typeof text === 'string')
}

function refuse(reason: string): SessionCheck {
  return { ok: false, reason }
}

export function validateAdvancedViewerSession(raw: unknown): SessionCheck {
  if (!isPlainRecord(raw)) return refuse('not_object')
  const { kind, seriesInstanceUID, modality, instances, stackSnapshot, labels, isUnasked } = raw
  if (!advancedWindowKinds.some((known) => known === kind)) return refuse('bad_kind')
  if (typeof seriesInstanceUID !== 'string' || seriesInstanceUID.trim() === '') return refuse('bad_series_uid')
  if (typeof modality !== 'string') return refuse('bad_modality')
  if (!Array.isArray(instances) || instances.length === 0) return refuse('empty_instances')
  if (instances.length > MAX_SESSION_INSTANCES) return refuse('too_many_instances')
  if (!instances.every(isInstance)) return refuse('bad_instance')
  if (stackSnapshot !== undefined && !isSnapshot(stackSnapshot)) return refuse('bad_snapshot')
  if (labels !== undefined && !areLabels(labels)) return refuse('bad_labels')
  const session = {
    kind, seriesInstanceUID, modality, instances,
    ...(stackSnapshot !== undefined && { stackSnapshot }), ...(labels !== undefined && { labels }), ...(isUnasked === true && { isUnasked }),
  }
  return { ok: true, session: session as AdvancedViewerSession }
}
