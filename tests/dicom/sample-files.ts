import { existsSync } from 'node:fs'
import path from 'node:path'

/** Real files, kept beside the repository where there is room for them; tests that need them are skipped elsewhere. */
export const sampleFolder = path.resolve(import.meta.dirname, '../../../shared/dicom')
export const hasSamples = existsSync(sampleFolder)
