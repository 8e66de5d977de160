const inFileName = (text: string, maxChars: number) => text.replace(/[^\w.-]+/g, '_').slice(0, maxChars)

type NamedSeries = { readonly modality?: string; readonly seriesDescription?: string }

/**
 * Names the files of a series. An anonymous name leaves out the description, which is free text and may name the
 * patient.
 */
export function baseName({ modality = 'DICOM', seriesDescription = 'series' }: NamedSeries, anonymize: boolean): string {
  const kind = inFileName(modality, 24)
  return anonymize ? kind : `${kind}_${inFileName(seriesDescription, 32)}`
}

/** Writes the number of a slice with leading zeros, so that files sorted by name are in the order of the slices. */
export const sliceNumber = (slice: number, total = slice): string => String(slice).padStart(Math.max(4, String(total).length), '0')
