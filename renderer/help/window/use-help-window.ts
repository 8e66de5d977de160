import { useEffect, useLayoutEffect } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { clampHelpSize, defaultHelpSize, type HelpSize } from './help-size.ts'

type HelpWindow = { readonly size: HelpSize | null; readonly isMaximised: boolean }

/** As the user left it, for as long as the page lives. */
const helpWindow = createStore((): HelpWindow => ({ size: null, isMaximised: false }))

const setSize = (size: HelpSize) => helpWindow.setState({ size })
const toggleMaximised = () => helpWindow.setState(({ isMaximised }) => ({ isMaximised: !isMaximised }))

/** Shrinks with the window, and stays so when that grows again. */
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
