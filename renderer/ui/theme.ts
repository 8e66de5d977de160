/** The page's theme: the class "dark" on the root element, or its absence. `public/theme.js` sets it before first paint. */
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'

export type Theme = 'dark' | 'light'

const STORAGE_KEY = 'orvelle-theme'
const root = document.documentElement

export const themeStore = createStore<Theme>(() => (root.classList.contains('dark') ? 'dark' : 'light'))
themeStore.subscribe((theme) => root.classList.toggle('dark', theme === 'dark'))

// Another window of the program was switched.
window.addEventListener('storage', ({ key, newValue }) => {
  if (key === STORAGE_KEY) themeStore.setState(newValue === 'light' ? 'light' : 'dark', true)
})

export function setTheme(theme: Theme): void {
  themeStore.setState(theme, true)
  try {
    localStorage.setItem(STORAGE_KEY, theme)
  } catch (error) {
    console.warn('The theme holds for this window only:', error)
  }
}

export function useTheme() {
  const theme = useStore(themeStore)
  return { theme, setTheme, toggleTheme: () => setTheme(theme === 'dark' ? 'light' : 'dark') }
}
