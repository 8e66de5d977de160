/** The page's theme is the class "dark" on the root element, or its absence. `public/before-paint.js` sets it before first paint. */
import { useSyncExternalStore } from 'react'
import { writeStored } from './page-storage.ts'

type Theme = 'dark' | 'light'

const STORAGE_KEY = 'orvelle-theme'

export function currentTheme(): Theme {
  return document.documentElement.classList.contains('dark') ? 'dark' : 'light'
}

function show(theme: Theme): void {
  document.documentElement.classList.toggle('dark', theme === 'dark')
}

function setTheme(theme: Theme): void {
  show(theme)
  writeStored(STORAGE_KEY, theme)
}

function onStorage({ key, newValue }: StorageEvent): void {
  if (key === STORAGE_KEY) show(newValue === 'light' ? 'light' : 'dark')
}

/** Switches this page along with the program's other windows; answers how to stop. */
export function followTheme(): () => void {
  window.addEventListener('storage', onStorage)
  return () => window.removeEventListener('storage', onStorage)
}

function onThemeChange(notify: () => void): () => void {
  const observer = new MutationObserver(notify)
  observer.observe(document.documentElement, { attributeFilter: ['class'] })
  return () => observer.disconnect()
}

export function useTheme() {
  const theme = useSyncExternalStore(onThemeChange, currentTheme)
  return { theme, toggleTheme: () => setTheme(theme === 'dark' ? 'light' : 'dark') }
}
