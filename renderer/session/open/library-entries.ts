/** The sources that were opened before, as last fetched from the host. */
import { createStore } from 'zustand/vanilla'
import type { ListedLibraryEntry, SourceType } from '#shared/studies/library-records.ts'
import { showNotice } from '../source/window-messages.ts'

const LIMIT_MESSAGE_MS = 4000

type LibraryState = {
  /** The sources that were opened before. The list is null until the host has answered for the first time. */
  readonly entries: readonly ListedLibraryEntry[] | null
  /** Whether the history was written by a newer version of the program, so that this one cannot read it. */
  readonly areNewer: boolean
  /** Set for a short while after the host has refused another favourite because there are enough. */
  readonly favouriteLimitReached: boolean
}

export const libraryEntries = createStore<LibraryState>(() => ({ entries: null, areNewer: false, favouriteLimitReached: false }))

/**
 * The state as it is now, with each entry as old as it was when it was shown. One that another window has opened since counts as the
 * oldest, because it would push the others down.
 */
export function heldEntries(shown: LibraryState, now: LibraryState): LibraryState {
  if (!shown.entries || !now.entries) return now
  const openedAt = new Map(shown.entries.map((entry) => [entry.id, entry.openedAt]))
  return { ...now, entries: now.entries.map((entry) => ({ ...entry, openedAt: openedAt.get(entry.id) ?? new Date(0).toISOString() })) }
}

let lastFetch = 0
let limitTimer: ReturnType<typeof setTimeout> | undefined

export async function refreshLibrary(): Promise<void> {
  const fetch = ++lastFetch
  const entries = await vexa.library.list().catch((error: unknown) => console.warn('The history cannot be listed:', error))
  if (fetch === lastFetch) libraryEntries.setState({ entries: entries ?? [], areNewer: !entries })
}

/** Changes the history after a source was opened. A failure is only logged, since the source itself is open. */
export async function updateHistory(change: () => Promise<unknown>): Promise<void> {
  try {
    await change()
    await refreshLibrary()
  } catch (error) {
    console.warn('The history was not brought up to date:', error)
  }
}

export const recordOpened = (sourceType: SourceType, sourcePath: string): Promise<void> =>
  updateHistory(() => vexa.library.record({ sourceType, sourcePath }))

/** Does what the user has asked for and tells him if it fails. In both cases the list is fetched again. */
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

/** Removes all entries but the favourites. */
export const clearRecent = (): Promise<void> => change(() => vexa.library.clearHistory())
