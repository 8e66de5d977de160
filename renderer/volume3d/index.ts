export { Volume3dWindowApp } from './volume3d-window.tsx'
