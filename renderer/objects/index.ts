/** Cells that show something else than images. */
export { NonImagePane } from './non-image-pane.tsx'
