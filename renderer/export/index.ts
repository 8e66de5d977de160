/** Images, series and videos on their way out of the program. */
export { ExportDialogs } from './controls/export-dialogs.tsx'
export { useActiveImages } from './job/exportable.ts'
export { askForExport, followExports } from './run/exports.ts'
export { SnapshotButton } from './controls/snapshot-button.tsx'
