export { CurvedMprWindowApp } from './curved-mpr-window.tsx'
