/** Says in the user's words why a source could not be opened. */
import type { SourceType, ZipExtractionResult } from '#shared/studies/library-records.ts'
import type { CdOpenCode } from '#shared/studies/scan-records.ts'
import type { OpenedSource } from '#shared/windows/window-records.ts'
import type { LocalText } from '../source/window-messages.ts'

/** Thrown when the host refuses to open a source, with a message for the user. */
export class Refusal {
  readonly message: LocalText
  /** The host's code, if the source is a disc. */
  readonly disc?: CdOpenCode
  /** What the statistics count the refusal as. */
  readonly kind: 'unavailable' | 'zip_failed'
  readonly path?: string
  constructor(reason: LocalText | CdOpenCode, kind: Refusal['kind'] = 'unavailable', path?: string) {
    this.message = typeof reason === 'string' ? cdMessage(reason) : reason
    if (typeof reason === 'string') this.disc = reason
    this.kind = kind
    if (path !== undefined) this.path = path
  }
}

/** The one of several sources because of which none was opened. The system's errors name what it could not read. */
export const failedSource = (error: unknown, sources: readonly OpenedSource[]): OpenedSource | undefined =>
  sources.find(({ path }) => (error instanceof Refusal ? error.path === path : String(error).includes(`'${path}'`)))

/** The host finds no discs on Linux, and another try would not help. */
const opensDiscsAsFolders = () => navigator.platform.startsWith('Linux')

export const cdMessage = (code: CdOpenCode): LocalText => (t) => t(code === 'NO_DISC' && opensDiscsAsFolders() ? 'cd.opensAsFolder' : `cd.errors.${code}`)
export const libraryMessage = (reason: 'pathMissing' | 'cdMissing' | 'zipExtractFailed' | 'generic'): LocalText => (t) => t(`library.errors.${reason}`)

export const SCAN_FAILED: Readonly<Record<SourceType, LocalText>> = {
  folder: (t) => t('scan.folderError'),
  file: (t) => t('scan.fileError'),
  zip: (t) => t('scan.zipError'),
  cd: (t) => t('scan.discError'),
}

export const ZIP_REFUSED: Readonly<Record<Extract<ZipExtractionResult, { ok: false }>['code'], LocalText>> = {
  zipTooLarge: (t) => t('scan.zipTooLarge'),
  zipExtractFailed: SCAN_FAILED.zip,
}

/** A request for a scan fails with this error when the scan is cancelled. */
export const isScanCancelled = (error: unknown): boolean => String(error).includes('SCAN_CANCELLED')
