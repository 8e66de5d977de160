import { eachItem, firstItem, type DicomDataSet } from '#shared/dicom/dicom-data-set.ts'
import { getNumber, getString } from '#shared/dicom/dicom-values.ts'

const CODE_VALUE = 0x00080100
const HEART_RATE = 0x00181088
const CONCEPT_NAME = 0x0040a043
const NUMERIC_VALUE = 0x0040a30a
const ANNOTATIONS = 0x0040b020

/** The measurement "heart rate" in the vocabularies that recorders use: MDC (as a number and as a name), LOINC and SNOMED. */
const HEART_RATE_CODES: ReadonlySet<string> = new Set(['2:16770', '147842', 'MDC_ECG_HEART_RATE', '8867-4', '364075005'])

/** Beats per minute, as the recorder measured them. Some files state them in an element of their own, most among their annotations. */
export function readHeartRate(dataSet: DicomDataSet): number | undefined {
  const own = getNumber(dataSet, HEART_RATE)
  if (own !== undefined) return own
  for (const annotation of eachItem(dataSet, ANNOTATIONS)) {
    const concept = firstItem(annotation, CONCEPT_NAME)
    if (concept && HEART_RATE_CODES.has(getString(concept, CODE_VALUE) ?? '')) return getNumber(annotation, NUMERIC_VALUE)
  }
  return undefined
}
