export type SourceType = 'folder' | 'file' | 'zip' | 'cd'

/** One opened source in the history. */
export type LibraryEntry = {
  readonly id: string
  readonly sourceType: SourceType
  readonly displayName: string
  readonly sourcePath: string
  /** ISO 8601, UTC, with milliseconds. */
  readonly openedAt: string
  readonly isFavourite: boolean
  /** ZIP sources only: where the archive was extracted, and its modification time then. */
  readonly cacheDir?: string
  readonly zipMtimeMs?: number
}

export type ListedLibraryEntry = LibraryEntry & {
  readonly available: boolean
  readonly reason?: 'pathMissing' | 'cdMissing' | 'generic'
}

/** What is damaged in an archive or has no place on this computer; the rest of it is open. */
export type LostFiles = {
  readonly count: number
  /** The first of them. */
  readonly names: readonly string[]
}

type PreparedSource = { readonly ok: true; readonly scanRoot: string; readonly entry: LibraryEntry; readonly lost?: LostFiles }

export type ScanRootResult =
  | PreparedSource
  | { readonly ok: false; readonly code: 'pathMissing' | 'cdMissing' | 'zipNoRoom' | 'zipExtractFailed' | 'generic' }

export type ZipExtractionResult =
  | PreparedSource
  | { readonly ok: false; readonly code: 'zipTooLarge' | 'zipNoRoom' | 'zipExtractFailed' }
