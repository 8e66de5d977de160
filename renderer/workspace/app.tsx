import { useEffect } from 'react'
import { MainWindow } from './main-window.tsx'
import { startMainWindow } from './start-main-window.ts'

/** The main window. */
export function App() {
  useEffect(startMainWindow, [])
  return <MainWindow />
}
