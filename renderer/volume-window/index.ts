/** What the windows that show the volume of a series have in common. */
export { printPicture, savePicture } from './picture/save-picture.ts'
export { inPicture, pictureOfViews } from './picture/views-picture.ts'
export { VolumeWindow, type VolumeViewProps } from './shell/volume-window.tsx'
export { MoreButton, SplitButton } from './toolbar/split-button.tsx'
export { Toolbar, ToolGroup } from './toolbar/toolbar.tsx'
