import { lazy, Suspense } from 'react'
import { useStore } from 'zustand'
import { resetInstallId } from '../../analytics/index.ts'
import { askAboutDrawingsAgain } from '../../leaving/index.ts'
import { refreshLibrary } from '../../session/index.ts'
import { useSplashStage } from '../../splash/index.ts'
import { forgetTiltChoices } from '../../viewer/index.ts'
import { AboutModal } from '../about/about-modal.tsx'
import { ReportProblemModal } from '../about/report-problem-modal.tsx'
import { CloseRatingModal } from '../rating/close-rating-modal.tsx'
import { closeRating } from '../rating/close-rating.ts'
import { FirstLaunchModal } from '../start/first-launch-modal.tsx'
import { MultiViewportTipsModal } from '../start/multi-viewport-tips-modal.tsx'
import { WhatsNewModal } from '../start/whats-new-modal.tsx'
import { appUpdate } from '../update/app-updater.ts'
import { UpdateModal } from '../update/update-modal.tsx'
import { shownOf } from '../update/update-state.ts'
import { firstNotice } from './notice-order.ts'
import { acceptPrivacy, openDialogs, openHelp } from './open-dialogs.ts'

/** The help is loaded when it is opened, since its chapters and pictures would make the window start later. */
const HelpModal = lazy(async () => ({ default: (await import('../../help/index.ts')).HelpModal }))

/** Also closes the open study, since its files may no longer be read. */
async function clearLocalData(): Promise<void> {
  resetInstallId()
  askAboutDrawingsAgain()
  const { ok } = await vexa.library.clearLocalData()
  forgetTiltChoices()
  await refreshLibrary()
  if (!ok) throw new Error('Something could not be deleted')
}

/** All dialogs of the main window that are not part of a feature. */
export function WindowDialogs() {
  const opened = useStore(openDialogs, (dialogs) => dialogs.opened)
  // What a closed dialog had begun may end while the next one is open, which then stays.
  const close = () => openDialogs.setState((now) => (now.opened === opened ? { opened: null } : {}))
  return (
    <>
      {opened === 'about' && <AboutModal onClose={close} onClearLocalData={clearLocalData} />}
      {opened === 'help' && (
        <Suspense>
          <HelpModal onClose={close} />
        </Suspense>
      )}
      {opened === 'reportProblem' && <ReportProblemModal onClose={close} />}
      <FirstNotice />
    </>
  )
}

function FirstNotice() {
  const { mustAcceptPrivacy, isShowingTips, whatsNewVersion } = useStore(openDialogs)
  const update = shownOf(useStore(appUpdate).state)
  const isClosing = useStore(closeRating, ({ proceed }) => proceed !== null)
  const splash = useSplashStage()
  const notices = { splash, isClosing, mustAcceptPrivacy, update: update.kind, isShowingTips, hasWhatsNew: whatsNewVersion !== null }
  switch (firstNotice(notices)) {
    case 'closeRating':
      return <CloseRatingModal />
    case 'firstLaunch':
      return <FirstLaunchModal onAccept={acceptPrivacy} />
    case 'update':
      return update.kind === 'idle' ? null : <UpdateModal state={update} />
    case 'tips':
      return <MultiViewportTipsModal onClose={() => openDialogs.setState({ isShowingTips: false })} />
    case 'whatsNew':
      return (
        <WhatsNewModal
          version={whatsNewVersion ?? ''}
          onClose={() => openDialogs.setState({ whatsNewVersion: null })}
          onOpenHelp={openHelp}
        />
      )
    default:
      return null
  }
}
