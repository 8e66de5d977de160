import { kindOfSopClass } from '#shared/images/instance-predicates.ts'
import { MAX_ENCAPSULATED_PDF_BYTES } from '#shared/settings/limits.ts'
import type { EncapsulatedDocumentResult } from '#shared/dicom/object-records.ts'
import { getBytes, getString } from '#shared/dicom/dicom-values.ts'
import { parseObject } from './parse-object.ts'

const SOP_CLASS = 0x00080016
const DOCUMENT = 0x00420011
const MIME_TYPE = 0x00420012

/** The PDF document inside the file, as a part of the file's own bytes. */
export function extractEncapsulatedPdf(bytes: Uint8Array): EncapsulatedDocumentResult {
  const dataSet = parseObject(bytes)
  if (!dataSet) return { ok: false, error: 'readFailed' }
  const isPdf = kindOfSopClass(getString(dataSet, SOP_CLASS)) === 'document' && getString(dataSet, MIME_TYPE)?.toLowerCase() === 'application/pdf'
  const document = isPdf && getBytes(dataSet, DOCUMENT)
  if (!document) return { ok: false, error: 'notPdf' }
  // DICOM pads values to an even length; the extra byte at the end does a PDF no harm.
  return document.length > MAX_ENCAPSULATED_PDF_BYTES ? { ok: false, error: 'tooLarge' } : { ok: true, bytes: document }
}
