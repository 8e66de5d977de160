/** What every pane is told: its file, which is empty when there is none, and whether the keys are its own. */
export type PaneProps = { readonly filePath: string; readonly seriesUID: string; readonly isActive: boolean }
