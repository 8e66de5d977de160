import { useEffect, useLayoutEffect } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { clampHelpSize, defaultHelpSize, type HelpSize } from './help-size.ts'

type HelpWindow = { readonly size: HelpSize | null; readonly isMaximised: boolean }

/** Keeps the size that the user has chosen, for as long as the page lives. */
const helpWindow = createStore((): HelpWindow => ({ size: null, isMaximised: false }))

const setSize = (size: HelpSize) => helpWindow.setState({ size })
const toggleMaximised = () => helpWindow.setState(({ isMaximised }) => ({ isMaximised: !isMaximised }))

/** Makes the help fit into the window. It shrinks with the window and keeps its size when the window grows again. */
function fitWindow(): void {
  const { size } = helpWindow.getState()
  setSize(size ? clampHelpSize(size, innerWidth, innerHeight) : defaultHelpSize(innerWidth, innerHeight))
}

export function useHelpWindow() {
  const { size, isMaximised } = useStore(helpWindow)
  useLayoutEffect(fitWindow, [])
  useEffect(() => {
    window.addEventListener('resize', fitWindow)
    return () => window.removeEventListener('resize', fitWindow)
  }, [])
  return { size: size ?? defaultHelpSize(innerWidth, innerHeight), isMaximised, setSize, toggleMaximised }
}
