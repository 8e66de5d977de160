type ZipGuardCode =
  | 'ZIP_ENTRY_COUNT_EXCEEDED'
  | 'ZIP_ENTRY_TOO_LARGE'
  | 'ZIP_UNCOMPRESSED_TOTAL_EXCEEDED'
  | 'ZIP_SLIP_PATH'
  | 'ZIP_NO_ROOM'

/** Why an archive is refused as a whole. */
export class ZipExtractGuardError extends Error {
  readonly code: ZipGuardCode

  constructor(code: ZipGuardCode) {
    super(code)
    this.code = code
  }
}

/** These two failures have texts of their own, because the user can do something about them. */
const REFUSALS: Partial<Record<string, 'zipTooLarge' | 'zipNoRoom'>> = {
  ZIP_UNCOMPRESSED_TOTAL_EXCEEDED: 'zipTooLarge',
  ZIP_ENTRY_COUNT_EXCEEDED: 'zipTooLarge',
  ZIP_ENTRY_TOO_LARGE: 'zipTooLarge',
  ZIP_NO_ROOM: 'zipNoRoom',
  ENOSPC: 'zipNoRoom',
  EDQUOT: 'zipNoRoom',
}

export function zipRefusalOf(error: unknown): 'zipTooLarge' | 'zipNoRoom' | 'zipExtractFailed' {
  return REFUSALS[(error as NodeJS.ErrnoException).code ?? ''] ?? 'zipExtractFailed'
}
