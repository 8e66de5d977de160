/** What a window shows while it starts. It needs next to no code, so that the user sees it while the rest is loading. */
export { takeEarlyDrop } from './early-drop.ts'
export { endSplash, Splash, useSplashStage } from './splash.tsx'
export { Wordmark } from './wordmark.tsx'
