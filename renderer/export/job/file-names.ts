const inFileName = (text: string, maxChars: number) => text.replace(/[^\w.-]+/g, '_').slice(0, maxChars)

type NamedSeries = { readonly modality?: string; readonly seriesDescription?: string }

/** What the files of a series are called. Descriptions are free text, which may name the patient. */
export function baseName({ modality = 'DICOM', seriesDescription = 'series' }: NamedSeries, anonymize: boolean): string {
  const kind = inFileName(modality, 24)
  return anonymize ? kind : `${kind}_${inFileName(seriesDescription, 32)}`
}

/** From 1 on, and so long that all slices of the series stand in order when their names do. */
export const sliceNumber = (slice: number, total = slice): string => String(slice).padStart(Math.max(4, String(total).length), '0')
