/** What the windows that show the volume of a series have in common. */
export { VolumeWindow, type VolumeViewProps } from './shell/volume-window.tsx'
export { MoreButton, SplitButton } from './toolbar/split-button.tsx'
export { Toolbar, ToolGroup } from './toolbar/toolbar.tsx'
