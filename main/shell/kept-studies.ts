/** What each main window has open. It is kept in memory alone, so that a page that has failed comes back with its study. */
import type { OpenStudy } from '#shared/windows/window-records.ts'
import { setAllowedReadRoots } from '../access/read-allowlist.ts'
import { handle } from '../core/requests.ts'
import { perWindow } from '../core/window-scope.ts'
import { advancedSession } from './advanced-windows.ts'

/** A study that was given back is on trial until the page keeps one again. */
const kept = perWindow<{ study: OpenStudy | 'on trial' | null }>(() => ({ study: null }))

export function forgetKeptStudies(): void {
  for (const own of kept.all().values()) own.study = null
}

export function registerKeptStudies() {
  return handle({
    'shell:keepStudy': (study) => {
      kept().study = study
      // The user has closed all. An unpacked archive that he has removed from the history may go now.
      if (!study) setAllowedReadRoots([])
    },
    'shell:takeKeptStudy': () => {
      const own = kept()
      const { study } = own
      own.study = study && study !== 'on trial' ? 'on trial' : null
      if (study === 'on trial') return { hasFailedAgain: true }
      return study && { hasFailedAgain: false, study, advancedWindow: advancedSession() ?? null }
    },
  })
}
