/** Stores the history in one file: the sources that the user has opened, and which are favourites. */
import { randomUUID } from 'node:crypto'
import { readdir, rm } from 'node:fs/promises'
import path from 'node:path'
import type { LibraryEntry, ListedLibraryEntry, SourceType } from '#shared/studies/library-records.ts'
import { LIBRARY_FAVOURITES_MAX, LIBRARY_RECENT_MAX } from '#shared/settings/limits.ts'
import { isPlainRecord, type PlainRecord } from '#shared/plain-record.ts'
import { pathKey } from '../access/path-key.ts'
import { reportMainIssue } from '../core/issue-reporter.ts'
import { userDataFolder } from '../core/user-data-folder.ts'
import { readStoreFile, removeUnfinishedSaves, setAside, writeStoreFile } from '../stores/store-file.ts'
import { writerLock } from '../stores/writer-lock.ts'
import { removeForgottenExtractions } from '../stores/zip-cache.ts'
import { availabilityWithin } from './source-availability.ts'

const AVAILABILITY_CHECK_TIMEOUT_MS = 5000
const FILE_NAME = 'library.json'

const storeFile = () => path.join(userDataFolder(), FILE_NAME)
const inLine = writerLock(storeFile)

/** `others` are members that this version does not know; they are written back as they were. */
type Library = { readonly entries: readonly LibraryEntry[]; readonly others: PlainRecord }

type OpenedSource = Pick<LibraryEntry, 'sourceType' | 'sourcePath' | 'cacheDir' | 'zipMtimeMs'> & {
  readonly displayName?: string
}

class NewerLibrary extends Error {}

const TEXT_FIELDS = ['id', 'sourceType', 'displayName', 'sourcePath', 'openedAt']

function isEntry(value: unknown): value is LibraryEntry {
  return isPlainRecord(value) && TEXT_FIELDS.every((field) => typeof value[field] === 'string')
}

/**
 * Moves times in the future back to now. They come from a time when the clock was ahead, and would make the sources opened
 * since seem the oldest, which are dropped first.
 */
function openedByNow(entry: LibraryEntry): LibraryEntry {
  const now = new Date().toISOString()
  return entry.openedAt > now ? { ...entry, openedAt: now } : entry
}

async function readLibrary(): Promise<Library> {
  const stored = await readStoreFile(storeFile())
  if (stored.state === 'newer') throw new NewerLibrary('The history was written by a newer version of the program')
  if (stored.state === 'read' && Array.isArray(stored.json.entries)) {
    return { entries: stored.json.entries.filter(isEntry).map(openedByNow), others: stored.json }
  }
  if (stored.state !== 'missing') {
    const copy = await setAside(storeFile())
    await rm(storeFile())
    console.error(`[libraryStore] ${FILE_NAME} was unreadable; backed up to ${copy}`)
    reportMainIssue('library_store_corrupt')
  }
  return { entries: [], others: {} }
}

type Decision<T> = { readonly answer: T; readonly entries?: readonly LibraryEntry[] }

/** Writes the history only when the decision holds new entries. */
function change<T>(decide: (entries: readonly LibraryEntry[]) => Decision<T>): Promise<T> {
  return inLine(async () => {
    const library = await readLibrary()
    const { answer, entries } = decide(library.entries)
    if (entries) await writeStoreFile(storeFile(), JSON.stringify({ ...library.others, entries }, null, 2))
    return answer
  })
}

/** Replaces one entry, which keeps its position in the list. Answers null when there is no such entry. */
function changeEntry(
  id: string,
  update: (entry: LibraryEntry) => LibraryEntry,
  arrange = (entries: readonly LibraryEntry[]) => entries,
): Promise<LibraryEntry | null> {
  return change<LibraryEntry | null>((entries) => {
    const entry = entries.find((candidate) => candidate.id === id)
    if (!entry) return { answer: null }
    const updated = update(entry)
    return { answer: updated, entries: arrange(entries.map((other) => (other === entry ? updated : other))) }
  })
}

function newestFirst(a: LibraryEntry, b: LibraryEntry): number {
  return a.openedAt < b.openedAt ? 1 : a.openedAt > b.openedAt ? -1 : 0
}

/** Favourites stay however old they are. */
function pruneEntries(entries: readonly LibraryEntry[]): readonly LibraryEntry[] {
  const recent = new Set(entries.filter((entry) => !entry.isFavourite).toSorted(newestFirst).slice(0, LIBRARY_RECENT_MAX))
  return entries.filter((entry) => entry.isFavourite || recent.has(entry))
}

function defaultDisplayName(sourceType: SourceType, sourcePath: string): string {
  const withoutSeparators = sourceType === 'cd' ? sourcePath.replace(/[\\/]+$/, '') : sourcePath
  return path.basename(sourcePath) || withoutSeparators || sourcePath
}

export function newLibraryEntry({ sourceType, sourcePath, displayName, cacheDir, zipMtimeMs }: OpenedSource): LibraryEntry {
  return {
    id: randomUUID(),
    sourceType,
    displayName: displayName?.trim() || defaultDisplayName(sourceType, sourcePath),
    sourcePath: path.normalize(sourcePath),
    openedAt: new Date().toISOString(),
    isFavourite: false,
    ...(cacheDir && { cacheDir }),
    ...(zipMtimeMs !== undefined && { zipMtimeMs }),
  }
}

export function recordLibraryEntry(source: OpenedSource): Promise<LibraryEntry> {
  return change((entries) => {
    const opened = newLibraryEntry(source)
    const key = pathKey(source.sourcePath)
    const known = entries.find((entry) => entry.sourceType === source.sourceType && pathKey(entry.sourcePath) === key)
    if (!known) return { answer: opened, entries: pruneEntries([opened, ...entries]) }
    const { id, sourcePath, isFavourite } = known
    const answer = { ...known, ...opened, id, sourcePath, isFavourite }
    return { answer, entries: pruneEntries(entries.map((entry) => (entry === known ? answer : entry))) }
  })
}

export function touchLibraryEntry(id: string): Promise<LibraryEntry | null> {
  return changeEntry(id, (entry) => ({ ...entry, openedAt: new Date().toISOString() }), pruneEntries)
}

export function updateLibraryEntry(id: string, changes: Partial<Omit<LibraryEntry, 'id'>>): Promise<LibraryEntry | null> {
  return changeEntry(id, (entry) => ({ ...entry, ...changes }))
}

type ToggleReply = { ok: true; entry: LibraryEntry } | { ok: false; code: 'FAVOURITE_LIMIT' }

export function toggleLibraryFavourite(id: string): Promise<ToggleReply> {
  return change<ToggleReply>((entries) => {
    const entry = entries.find((candidate) => candidate.id === id)
    const isFull = entries.filter((candidate) => candidate.isFavourite).length >= LIBRARY_FAVOURITES_MAX
    if (!entry || (!entry.isFavourite && isFull)) return { answer: { ok: false, code: 'FAVOURITE_LIMIT' } }
    const toggled = { ...entry, isFavourite: !entry.isFavourite }
    return { answer: { ok: true, entry: toggled }, entries: entries.map((other) => (other === entry ? toggled : other)) }
  })
}

export function removeLibraryEntry(id: string): Promise<void> {
  return change((entries) => ({ answer: undefined, entries: entries.filter((entry) => entry.id !== id) }))
}

export function clearLibraryRecent(): Promise<void> {
  return change((entries) => ({ answer: undefined, entries: entries.filter((entry) => entry.isFavourite) }))
}

const FORGOTTEN_AGAIN_MS = 60_000
let forgottenAgain: NodeJS.Timeout | undefined

/** An unpacked archive holds what the user has just removed from the history, so it goes too: at once, or soon after it is closed. */
export async function removeForgottenCopies(now?: number): Promise<void> {
  const areAllGone = await removeForgottenExtractions(await change((entries) => ({ answer: entries.map(({ id }) => id) })), now)
  clearTimeout(forgottenAgain)
  if (areAllGone) return
  // If this fails, the next change of the history or the end of the program tries again.
  forgottenAgain = setTimeout(() => void removeForgottenCopies().catch(() => {}), FORGOTTEN_AGAIN_MS).unref()
}

export async function getLibraryEntry(id: string): Promise<LibraryEntry | undefined> {
  try {
    return await change((entries) => ({ answer: entries.find((entry) => entry.id === id) }))
  } catch (error) {
    console.error(`[libraryStore] ${FILE_NAME} could not be read`, error)
    return undefined
  }
}

async function withAvailability(entry: LibraryEntry): Promise<ListedLibraryEntry> {
  return { ...entry, ...(await availabilityWithin(AVAILABILITY_CHECK_TIMEOUT_MS, entry)) }
}

/** Fails when the history was written by a newer version, so that the user learns why he sees no entries. */
export async function listLibraryEntries(): Promise<ListedLibraryEntry[]> {
  let entries: readonly LibraryEntry[]
  try {
    entries = await change((stored) => ({ answer: stored }))
  } catch (error) {
    if (error instanceof NewerLibrary) throw error
    console.error(`[libraryStore] ${FILE_NAME} could not be read; listing nothing`, error)
    return []
  }
  return (await Promise.all(entries.map(withAvailability))).toSorted(newestFirst)
}

/** Call at start-up and at the end of the program. It also waits until everything asked for before has been written. */
export const tidyLibraryStore = () => inLine(() => removeUnfinishedSaves(userDataFolder()))

/** Empties the store and deletes the copies and unfinished files that earlier mishaps left beside it. */
export function clearLibraryStore(): Promise<void> {
  return inLine(async () => {
    // On a full disk not even an empty history can be written, so the file is deleted instead.
    await writeStoreFile(storeFile(), JSON.stringify({ entries: [] }, null, 2)).catch(() => rm(storeFile(), { force: true }))
    const leftover = /^library\.json\.(corrupt|tmp)-\d+$/
    const names = await readdir(userDataFolder())
    await Promise.all(names.filter((name) => leftover.test(name)).map((name) => rm(path.join(userDataFolder(), name), { force: true })))
  })
}
