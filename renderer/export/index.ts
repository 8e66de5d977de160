/** Saves and copies what the cells show: as pictures, as an archive of a series, or as a video. */
export { ExportDialogs } from './controls/export-dialogs.tsx'
export { useActiveImages } from './job/exportable.ts'
export { askForExport, exports, followExports } from './run/exports.ts'
export { SnapshotButton } from './controls/snapshot-button.tsx'
