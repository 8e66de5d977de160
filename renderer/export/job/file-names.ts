const inFileName = (text: string, maxChars: number) => text.replace(/[^\w.-]+/g, '_').slice(0, maxChars)

type NamedSeries = { readonly modality?: string; readonly seriesDescription?: string }

/**
 * Names the files of a series. An anonymous name leaves out the description, which is free text and may name the
 * patient. `plane` is the name of a plane that was rebuilt from the series.
 */
export function baseName({ modality = 'DICOM', seriesDescription = 'series' }: NamedSeries, anonymize: boolean, plane?: string): string {
  const parts = [inFileName(modality, 24), !anonymize && inFileName(seriesDescription, 32), plane && inFileName(plane, 24)]
  return parts.filter((part) => typeof part === 'string').join('_')
}

/** Writes the number of a slice with leading zeros, so that files sorted by name are in the order of the slices. */
export const sliceNumber = (slice: number, total = slice): string => String(slice).padStart(Math.max(4, String(total).length), '0')
