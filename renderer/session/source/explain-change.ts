import type { ScanSessionState } from './scan-state.ts'
import { showStrip, takeBack, type LocalText } from './window-messages.ts'

type Change = 'replaced' | 'gone'

/** The host tells of every file that it cannot give, but whoever has closed the message is not told again. */
let told: { readonly epoch: number; readonly change: Change; readonly text: LocalText } | undefined

/** Says why files of the open source can no longer be had. */
export function explainChange({ epoch, scanStatus }: ScanSessionState, change: Change | 'back'): void {
  if (change === 'back') {
    takeBack(told?.text)
    told = undefined
    return
  }
  // During a scan it may still be about the source before.
  if (scanStatus === 'scanning' || (told?.epoch === epoch && told.change === change)) return
  told = { epoch, change, text: (t) => t(change === 'gone' ? 'scan.sourceGone' : 'scan.sourceChanged') }
  showStrip(told.text)
}
