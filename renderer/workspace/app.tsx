import { useEffect } from 'react'
import { decideStartNotices } from '../dialogs/index.ts'
import { MainWindow } from './main-window.tsx'
import { startMainWindow } from './start-main-window.ts'

decideStartNotices()

/** The root component of the main window. */
export function App() {
  useEffect(startMainWindow, [])
  return <MainWindow />
}
