import { LIBRARY_FAVOURITES_MAX, LIBRARY_RECENT_MAX } from '#shared/settings/limits.ts'
import type { ListedLibraryEntry } from '#shared/studies/library-records.ts'

type LibrarySections = { readonly favourites: readonly ListedLibraryEntry[]; readonly recent: readonly ListedLibraryEntry[] }

/**
 * The entries as they are now, each with the place that it had when it was shown. Those that another window has opened since are
 * left out, because they would push the others down.
 */
export function inShownPlaces(shown: readonly ListedLibraryEntry[], now: readonly ListedLibraryEntry[]): readonly ListedLibraryEntry[] {
  const openedAt = new Map(shown.map((entry) => [entry.id, entry.openedAt]))
  return now.flatMap((entry) => (openedAt.has(entry.id) ? [{ ...entry, openedAt: openedAt.get(entry.id)! }] : []))
}

/** Both lists have the newest entry first. Favourites for which there is no room are listed among the recent entries. */
export function librarySections(entries: readonly ListedLibraryEntry[]): LibrarySections {
  const newest = entries.toSorted((left, right) => Date.parse(right.openedAt) - Date.parse(left.openedAt))
  const favourites = newest.filter(({ isFavourite }) => isFavourite).slice(0, LIBRARY_FAVOURITES_MAX)
  const recent = newest.filter((entry) => !favourites.includes(entry)).slice(0, LIBRARY_RECENT_MAX)
  return { favourites, recent }
}
