export { MprWindowApp } from './mpr-window.tsx'
