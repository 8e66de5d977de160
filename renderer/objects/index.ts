/** Shows series in a cell that hold no images. */
export { NonImagePane } from './non-image-pane.tsx'
export { OBJECT_PANES } from './object-panes.ts'
