import { LIBRARY_FAVOURITES_MAX, LIBRARY_RECENT_MAX } from '#shared/settings/limits.ts'
import type { ListedLibraryEntry } from '#shared/studies/library-records.ts'

type LibrarySections = { readonly favourites: readonly ListedLibraryEntry[]; readonly recent: readonly ListedLibraryEntry[] }

/** Both lists have the newest entry first. Favourites for which there is no room are listed among the recent entries. */
export function librarySections(entries: readonly ListedLibraryEntry[]): LibrarySections {
  const newest = entries.toSorted((left, right) => Date.parse(right.openedAt) - Date.parse(left.openedAt))
  const favourites = newest.filter(({ isFavourite }) => isFavourite).slice(0, LIBRARY_FAVOURITES_MAX)
  const recent = newest.filter((entry) => !favourites.includes(entry)).slice(0, LIBRARY_RECENT_MAX)
  return { favourites, recent }
}
