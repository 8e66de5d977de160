/** The main window with its panels, lists and cells. */
export { App } from './app.tsx'
