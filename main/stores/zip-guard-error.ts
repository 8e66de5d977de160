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

/** These have a text of their own, because the user can unpack such an archive himself. */
const TOO_LARGE: ReadonlySet<unknown> = new Set<ZipGuardCode>(['ZIP_UNCOMPRESSED_TOTAL_EXCEEDED', 'ZIP_ENTRY_COUNT_EXCEEDED', 'ZIP_ENTRY_TOO_LARGE'])

export const zipRefusalOf = (error: unknown): 'zipTooLarge' | 'zipExtractFailed' =>
  TOO_LARGE.has((error as NodeJS.ErrnoException).code) ? 'zipTooLarge' : 'zipExtractFailed'
