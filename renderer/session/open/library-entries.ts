/** The history as last fetched from the host. */
import { createStore } from 'zustand/vanilla'
import type { ListedLibraryEntry } from '#shared/studies/library-records.ts'
import { showNotice } from '../source/window-messages.ts'

const LIMIT_MESSAGE_MS = 4000

type LibraryState = {
  /** Null until first fetched. */
  readonly entries: readonly ListedLibraryEntry[] | null
  /** Only a newer version of the program can read them. */
  readonly areNewer: boolean
  /** The last star was refused, because there are enough. */
  readonly favouriteLimitReached: boolean
}

export const libraryEntries = createStore<LibraryState>(() => ({ entries: null, areNewer: false, favouriteLimitReached: false }))

let lastFetch = 0
let limitTimer: ReturnType<typeof setTimeout> | undefined

export async function refreshLibrary(): Promise<void> {
  const fetch = ++lastFetch
  const entries = await vexa.library.list().catch((error: unknown) => console.warn('The history cannot be listed:', error))
  if (fetch === lastFetch) libraryEntries.setState({ entries: entries ?? [], areNewer: !entries })
}

/** Then shows the history as it is. */
async function change(work: () => Promise<unknown>): Promise<void> {
  await work().catch((error: unknown) => {
    console.error('The history was not changed:', error)
    showNotice((t) => t('library.errors.notChanged'))
  })
  await refreshLibrary()
}

export async function toggleFavourite({ id }: ListedLibraryEntry): Promise<void> {
  let isRefused = false
  await change(async () => {
    isRefused = !(await vexa.library.toggleFavourite(id)).ok
  })
  // An entry that another window has removed is refused as well.
  const favouriteLimitReached = isRefused && (libraryEntries.getState().entries ?? []).some((entry) => entry.id === id)
  clearTimeout(limitTimer)
  libraryEntries.setState({ favouriteLimitReached })
  if (favouriteLimitReached) limitTimer = setTimeout(() => libraryEntries.setState({ favouriteLimitReached: false }), LIMIT_MESSAGE_MS)
}

export const removeFromLibrary = ({ id }: ListedLibraryEntry): Promise<void> => change(() => vexa.library.remove(id))

/** Favourites stay. */
export const clearRecent = (): Promise<void> => change(() => vexa.library.clearHistory())
