/** The main window. */
export { App } from './app.tsx'
