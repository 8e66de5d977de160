/** Several notices may want to be read first. The main window shows one of them at a time. */
import type { UpdateState } from '../update/update-state.ts'

export type Notices = {
  readonly splash: 'shown' | 'fading' | 'gone'
  /** The user is closing the window, and the host waits for the page's answer. */
  readonly isClosing: boolean
  readonly mustAcceptPrivacy: boolean
  readonly update: UpdateState['kind']
  readonly isShowingTips: boolean
  readonly hasWhatsNew: boolean
}

export function firstNotice({ splash, isClosing, mustAcceptPrivacy, update, isShowingTips, hasWhatsNew }: Notices) {
  // This comes first, because behind another dialog it would keep the window from closing.
  if (isClosing) return 'closeRating'
  if (splash === 'shown') return undefined
  if (mustAcceptPrivacy) return 'firstLaunch'
  if (update !== 'idle') return 'update'
  if (isShowingTips) return 'tips'
  return hasWhatsNew && splash === 'gone' ? 'whatsNew' : undefined
}
