/**
 * The theme of a page is dark if its root element has the class "dark". `public/before-paint.js` sets the class before
 * the page is first painted.
 */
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

/** Changes the theme of this page along with that of the program's other windows. Answers the function that ends this. */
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
