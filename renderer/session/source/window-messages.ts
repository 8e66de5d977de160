/** Messages that concern the whole window rather than one cell or button. */
import type { TFunction } from 'i18next'
import { createStore } from 'zustand/vanilla'

/** A text that follows the language while it is shown: `(t) => t('scan.fileError')`. */
export type LocalText = (t: TFunction<['common', 'viewer']>) => string

type WindowMessages = {
  /** Shown in a dialog. */
  readonly error: LocalText | null
  /** Shown beside the work, once the dialog with the error is closed. */
  readonly notice: LocalText | null
  /** Shown in a strip above the workspace until another source opens. */
  readonly strip: LocalText | null
}

const NO_MESSAGES: WindowMessages = { error: null, notice: null, strip: null }

export const windowMessages = createStore(() => NO_MESSAGES)

export const showError = (error: LocalText): void => windowMessages.setState({ error })
export const showNotice = (notice: LocalText): void => windowMessages.setState({ notice })
export const showStrip = (strip: LocalText): void => windowMessages.setState({ strip })
/** Removes the strip if it shows this text. */
export const takeBack = (strip: LocalText | undefined): void => void (windowMessages.getState().strip === strip && windowMessages.setState({ strip: null }))
export const clearMessages = (): void => windowMessages.setState(NO_MESSAGES)
