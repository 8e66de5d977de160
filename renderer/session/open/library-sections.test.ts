import { expect, it } from 'vitest'
import type { ListedLibraryEntry } from '#shared/studies/library-records.ts'
import { heldEntries } from './library-entries.ts'
import { librarySections } from './library-sections.ts'

const entries = (count: number, isFavourite: boolean) =>
  Array.from({ length: count }, (_, day): ListedLibraryEntry => {
    const openedAt = new Date(Date.UTC(2024, 0, day + 1)).toISOString()
    return { id: `${isFavourite} ${day}`, openedAt, isFavourite, sourceType: 'folder', sourcePath: '/exam', displayName: 'exam', available: true }
  })

it('lists the newest first, and favourites that are too many among the recent ones', () => {
  const { favourites, recent } = librarySections([...entries(17, true), ...entries(30, false)])
  expect(favourites.map(({ id }) => id)).toEqual(Array.from({ length: 15 }, (_, at) => `true ${16 - at}`))
  expect(recent).toHaveLength(25)
  expect(recent[0]?.id).toBe('false 29')
  expect(librarySections(entries(17, true)).recent.map(({ id }) => id)).toEqual(['true 1', 'true 0'])
})

it('leaves what is shown in its place, however it was opened since, and adds new entries behind it', () => {
  const [first, second, third] = entries(3, false) as [ListedLibraryEntry, ListedLibraryEntry, ListedLibraryEntry]
  const state = (...listed: ListedLibraryEntry[]) => ({ entries: listed, areNewer: false, favouriteLimitReached: false })
  const now = heldEntries(state(first, second), state(third, { ...first, openedAt: '2025-01-01T00:00:00.000Z', available: false }, second))
  expect(librarySections(now.entries!).recent.map(({ id, available }) => [id, available])).toEqual([[second.id, true], [first.id, false], [third.id, true]])
})
