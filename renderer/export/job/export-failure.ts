import type { DiagnosticReasonCode } from '#shared/errors/diagnostic-reasons.ts'
import type { localeResources } from '#resources/locales/index.ts'
import type { LocalText } from '../../session/index.ts'
import { i18n } from '../../ui/index.ts'

type Texts = (typeof localeResources)['en']['common']['exportErrors']
export type FailureReason = keyof Texts

/** All other failures count as faults of the program. With null, the user only asked for something that does not exist, or not yet. */
const ISSUES: Readonly<Partial<Record<FailureReason, DiagnosticReasonCode | null>>> = {
  noSlices: null,
  layoutSnapshotNotReady: null,
  seriesIncomplete: 'export_slice_count_mismatch',
  mp4Unsupported: 'mp4_encoder_unavailable',
}

/** The reason why an export made no file, in words for the user. */
export class ExportFailure extends Error {
  readonly reason: FailureReason
  readonly text: LocalText

  constructor(reason: FailureReason, { index = 0, text }: { readonly index?: number; readonly text?: LocalText } = {}) {
    super(reason)
    this.reason = reason
    this.text = text ?? ((t) => t(`exportErrors.${reason}`, { index }))
  }

  /** What the statistics count the failure as. */
  get issue(): DiagnosticReasonCode | null {
    const issue = ISSUES[this.reason]
    return issue === undefined ? 'export_frame_failed' : issue
  }
}

/**
 * The host sends some fixed messages in English, which are translated here. All its others are in the user's language
 * already.
 */
export function failureFromHost(message: string): ExportFailure {
  const fixed: Texts = i18n.getResourceBundle('en', 'common').exportErrors
  const reason = (Object.keys(fixed) as FailureReason[]).find((each) => fixed[each] === message)
  if (reason) return new ExportFailure(reason)
  return new ExportFailure('failed', message ? { text: () => message } : {})
}

/** Passes on the answer of the host. If the host refuses, the error says why in the user's language. */
export function fromHost<T>(answer: Promise<T>): Promise<T> {
  return answer.catch((error: unknown) => {
    throw failureFromHost(error instanceof Error ? error.message : '')
  })
}
