export type SourceType = 'folder' | 'file' | 'zip' | 'cd'

/** A source in the history of what was opened. */
export type LibraryEntry = {
  readonly id: string
  readonly sourceType: SourceType
  readonly displayName: string
  readonly sourcePath: string
  /** In ISO 8601, UTC, with milliseconds. */
  readonly openedAt: string
  readonly isFavourite: boolean
  /** For ZIP archives: where the archive was extracted, and when it had last been changed by then. */
  readonly cacheDir?: string
  readonly zipMtimeMs?: number
  /** A digest of the archive's size and table of contents by then. */
  readonly zipContents?: string
}

export type ListedLibraryEntry = LibraryEntry & {
  readonly available: boolean
  readonly reason?: 'pathMissing' | 'cdMissing' | 'generic'
}

/** Files of an archive that are damaged or that this computer cannot store. The rest of the archive is open. */
export type LostFiles = {
  readonly count: number
  /** The names of the first few of these files. */
  readonly names: readonly string[]
}

type PreparedSource = { readonly ok: true; readonly scanRoot: string; readonly entry: LibraryEntry; readonly lost?: LostFiles }

export type ScanRootResult =
  | PreparedSource
  | { readonly ok: false; readonly code: 'pathMissing' | 'cdMissing' | 'zipExtractFailed' | 'generic' }

export type ZipExtractionResult =
  | PreparedSource
  | { readonly ok: false; readonly code: 'zipTooLarge' | 'zipExtractFailed' }
