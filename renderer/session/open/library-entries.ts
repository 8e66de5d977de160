/** The history as last fetched from the host. */
import { createStore } from 'zustand/vanilla'
import type { ListedLibraryEntry } from '#shared/library-records.ts'

const LIMIT_MESSAGE_MS = 4000

type LibraryState = {
  /** Null until first fetched. */
  readonly entries: readonly ListedLibraryEntry[] | null
  /** The last star was refused, because there are enough. */
  readonly favouriteLimitReached: boolean
}

export const libraryEntries = createStore<LibraryState>(() => ({ entries: null, favouriteLimitReached: false }))

let lastFetch = 0
let limitTimer: ReturnType<typeof setTimeout> | undefined

export async function refreshLibrary(): Promise<void> {
  const fetch = ++lastFetch
  const entries = await vexa.library.list()
  if (fetch === lastFetch) libraryEntries.setState({ entries })
}

export async function toggleFavourite({ id }: ListedLibraryEntry): Promise<void> {
  const { ok } = await vexa.library.toggleFavourite(id)
  clearTimeout(limitTimer)
  libraryEntries.setState({ favouriteLimitReached: !ok })
  if (ok) return refreshLibrary()
  limitTimer = setTimeout(() => libraryEntries.setState({ favouriteLimitReached: false }), LIMIT_MESSAGE_MS)
}

export async function removeFromLibrary({ id }: ListedLibraryEntry): Promise<void> {
  await vexa.library.remove(id)
  await refreshLibrary()
}

/** Favourites stay. */
export async function clearRecent(): Promise<void> {
  await vexa.library.clearHistory()
  await refreshLibrary()
}
