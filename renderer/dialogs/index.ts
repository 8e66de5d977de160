/** Everything that the program asks and tells the user, apart from the images. */
export { EmptyStartSupport } from './about/empty-start-support.tsx'
export { FeatureRatingButton, FeatureRatingCard } from './rating/feature-rating-card.tsx'
export { useFeatureRatingPrompt } from './rating/use-feature-rating-prompt.ts'
export { followUpdates } from './update/app-updater.ts'
export { followCloseRequests } from './window/close-requests.ts'
export { decideStartNotices, offerMultiViewportTips, openAbout, openHelp, reportProblem } from './window/open-dialogs.ts'
export { WindowDialogs } from './window/window-dialogs.tsx'
