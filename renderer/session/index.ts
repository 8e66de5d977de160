/** What is open, and what stands in which cell: for all windows' parts above it. No component lives here. */
export { advancedWindow, followAdvancedWindow, launchAdvancedWindow, useIsPaused } from './cells/launch-advanced-window.ts'
export { showPhase } from './cells/change-phase.ts'
export { changeSlotSeries, selectSeries } from './cells/change-series.ts'
export { followCells } from './cells/follow-cells.ts'
export { activeCell, activeSeriesUID, allCells, applyLayoutPreset, grid, setActiveSlot, useGrid, visibleCells, visibleSlotCount } from './cells/grid.ts'
export { followShownSeries } from './cells/shown-series.ts'
export { followAutofill } from './cells/viewport-autofill.ts'
export { registerVolumeLeaveGate, runWithVolumeLeaveGate } from './cells/volume-leave-gate.ts'
export { followLinkedViews, setLink } from './linked/move-peers.ts'
export { relationsOf } from './linked/peer-slices.ts'
export { withPlacedFrames } from './linked/placed-frames.ts'
export { openDropped, openDroppedFiles } from './open/dropped-files.ts'
export {
  clearRecent, libraryEntries, refreshLibrary, removeFromLibrary, toggleFavourite,
} from './open/library-entries.ts'
export { followOpenStudy, reopenStudy } from './open/kept-study.ts'
export { librarySections } from './open/library-sections.ts'
export { cancelOpen, goHome, localDataCleared, noteLocalDataCleared, openFromLibrary, pickCd, pickDicomFile, pickFolder, pickZip } from './open/open-sources.ts'
export { followKeyObjects, jumpToKeyImage, useKeyImages, type KeyImage, type KeyImages } from './saved/key-images.ts'
export { followPresentations } from './saved/presentation-files.ts'
export { findSeries } from './source/find-series.ts'
export { countIndex } from './source/index-counts.ts'
export { pathKey } from './source/loose-path-key.ts'
export {
  followScan, hasStudies, isBusy, scanSession, scanSessionApi, useScanSession, type ScanSessionState,
} from './source/scan-session.ts'
export {
  isFullyLoaded, seriesLoadProgress, useSeriesLoadProgress, useUnreadableFiles,
} from './source/series-load-progress.ts'
export { isWholeSeries, wholeSeries } from './source/whole-series.ts'
export { whyNotShown } from './source/why-not-shown.ts'
export { windowMessages, type LocalText } from './source/window-messages.ts'
