import type { localeResources } from '#resources/locales/index.ts'
import type { LocalText } from '../../session/index.ts'
import { i18n } from '../../ui/index.ts'

type Texts = (typeof localeResources)['en']['common']['exportErrors']
export type FailureReason = keyof Texts

/** Why there is no file, in words for the user. */
export class ExportFailure extends Error {
  readonly reason: FailureReason
  readonly text: LocalText

  constructor(reason: FailureReason, { index = 0, text }: { readonly index?: number; readonly text?: LocalText } = {}) {
    super(reason)
    this.reason = reason
    this.text = text ?? ((t) => t(`exportErrors.${reason}`, { index }))
  }

  /** Not merely that there is nothing to export, or not yet. */
  get isFault(): boolean {
    return !['noSlices', 'layoutSnapshotNotReady', 'seriesIncomplete', 'mp4Unsupported'].includes(this.reason)
  }
}

/** Some of the host's messages are fixed and in English; all others are in the language of the user already. */
export function failureFromHost(message: string): ExportFailure {
  const fixed: Texts = i18n.getResourceBundle('en', 'common').exportErrors
  const reason = (Object.keys(fixed) as FailureReason[]).find((each) => fixed[each] === message)
  if (reason) return new ExportFailure(reason)
  return new ExportFailure('failed', message ? { text: () => message } : {})
}

/** What a request to the host answers, or its refusal in words. */
export function fromHost<T>(answer: Promise<T>): Promise<T> {
  return answer.catch((error: unknown) => {
    throw failureFromHost(error instanceof Error ? error.message : '')
  })
}
