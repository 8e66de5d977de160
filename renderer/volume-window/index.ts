/** What the windows that show the volume of a series have in common. */
export { VolumeWindow, type VolumeViewProps } from './shell/volume-window.tsx'
