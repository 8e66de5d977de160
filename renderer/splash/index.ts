/** What a starting window shows. It needs next to no code, so that the user sees it while the rest is being read. */
export { endSplash, Splash, useSplashStage } from './splash.tsx'
export { Wordmark } from './wordmark.tsx'
