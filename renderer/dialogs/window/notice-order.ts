/** Of all that wants to be read first, the main window shows one thing at a time. */
import type { UpdateState } from '../update/update-state.ts'

export type Notices = {
  readonly splash: 'shown' | 'fading' | 'gone'
  /** The user closes the window, and the host waits for the answer. */
  readonly isClosing: boolean
  readonly mustAcceptPrivacy: boolean
  readonly update: UpdateState['kind']
  readonly isShowingTips: boolean
  readonly hasWhatsNew: boolean
}

export function firstNotice({ splash, isClosing, mustAcceptPrivacy, update, isShowingTips, hasWhatsNew }: Notices) {
  // Before everything else: behind another dialog it would keep the window from closing.
  if (isClosing) return 'closeRating'
  if (splash === 'shown') return undefined
  if (mustAcceptPrivacy) return 'firstLaunch'
  if (update !== 'idle') return 'update'
  if (isShowingTips) return 'tips'
  return hasWhatsNew && splash === 'gone' ? 'whatsNew' : undefined
}
