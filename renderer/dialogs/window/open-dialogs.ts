/** The dialogs of the main window that this page itself opens. Updates and the rating at the end have stores of their own. */
import { createStore } from 'zustand/vanilla'
import { checkAcceptance, DISCLAIMER_ACCEPTED_KEY, reportUsage } from '../../analytics/index.ts'
import { i18n, mark } from '../../ui/index.ts'
import { version } from '../../../package.json'
import { buildReportProblemMailto, formatOsLabel } from '../about/report-problem.ts'
import { noteCloseRatingLaunch } from '../rating/close-rating-eligibility.ts'
import { isFirstLaunch } from '../start/first-launch.ts'
import { shouldShowMultiViewportTips } from '../start/multi-viewport-tips.ts'
import { takeWhatsNewDecision } from '../start/whats-new.ts'

type OpenDialogs = {
  readonly opened: 'about' | 'help' | 'reportProblem' | null
  readonly mustAcceptPrivacy: boolean
  readonly isShowingTips: boolean
  readonly whatsNewVersion: string | null
}

export const openDialogs = createStore(
  (): OpenDialogs => ({ opened: null, mustAcceptPrivacy: false, isShowingTips: false, whatsNewVersion: null }),
)

/**
 * Must be called once per page and before its first component is rendered: the answers depend on what is stored, and
 * finding them changes what is stored.
 */
export function decideStartNotices(): void {
  noteCloseRatingLaunch()
  // The storage tells when the user has accepted the notice on privacy in another window. He need not do so here again.
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key === DISCLAIMER_ACCEPTED_KEY && newValue) noteAccepted()
  })
  openDialogs.setState({ mustAcceptPrivacy: isFirstLaunch(), whatsNewVersion: takeWhatsNewDecision(version) ? version : null })
  // The other window may also have done so while this page was loading.
  checkAcceptance()
}

function noteAccepted(): void {
  openDialogs.setState({ mustAcceptPrivacy: false })
  checkAcceptance()
}

export function acceptPrivacy(): void {
  mark(DISCLAIMER_ACCEPTED_KEY)
  noteAccepted()
}

export const openAbout = () => openDialogs.setState({ opened: 'about' })
export const openHelp = () => openDialogs.setState({ opened: 'help' })

/** Opens a mail to fill in, and a dialog with the address for computers without a mail program, which don't say that they have none. */
export async function reportProblem(): Promise<void> {
  reportUsage({ type: 'reportIssueOpened' })
  openDialogs.setState({ opened: 'reportProblem' })
  const [platform, osRelease] = await Promise.all([vexa.getAppPlatform(), vexa.getOsRelease()]).catch(() => ['', ''] as const)
  const text = i18n.t('reportProblem.mailBody', { version, os: formatOsLabel(platform, osRelease) })
  await vexa.openExternal(buildReportProblemMailto(i18n.t('reportProblem.mailSubject'), text))
}

/** Shows the tips on linked cells if one cell is about to become several. Must be called before the layout changes. */
export function offerMultiViewportTips(...layouts: Parameters<typeof shouldShowMultiViewportTips>): void {
  if (!shouldShowMultiViewportTips(...layouts)) return
  reportUsage({ type: 'featureUsed', feature: 'multi_viewport_tips' })
  openDialogs.setState({ isShowingTips: true })
}
