/** Writes the dates and times of DICOM files for people to read. */

/** DICOM writes dates like 20240305. A text in another form is answered as it is. */
export function formatDicomDate(text: string | undefined): string | undefined {
  return text?.trim().replace(/^(\d{4})(\d\d)(\d\d)$/, '$3/$2/$1') || undefined
}

/** DICOM writes times like 091502.5, and older machines wrote 09:15:02. Answers undefined if the time is less exact than that. */
export function formatDicomTime(text: string | undefined, to: 'minute' | 'second'): string | undefined {
  const count = to === 'minute' ? 2 : 3
  const parts = text?.replaceAll(/\D/g, '').match(/\d\d/g)?.slice(0, count) ?? []
  return parts.length === count ? parts.join(':') : undefined
}
