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

export type ScanRootResult =
  | { readonly ok: true; readonly scanRoot: string; readonly entry: LibraryEntry }
  | { readonly ok: false; readonly code: 'pathMissing' | 'cdMissing' | 'zipExtractFailed' | 'generic' }

export type ZipExtractionResult =
  | { readonly ok: true; readonly scanRoot: string; readonly entry: LibraryEntry }
  | { readonly ok: false; readonly code: 'zipTooLarge' | 'zipExtractFailed' }
