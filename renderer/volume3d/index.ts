export { ProjectionChoice } from './toolbar/projection-choice.tsx'
export { Volume3dPanel } from './view/volume3d-panel.tsx'
export { Volume3dWindowApp } from './volume3d-window.tsx'
