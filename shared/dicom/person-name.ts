/** Makes a DICOM name readable: DOE^JOHN^^, which may be followed by the same name in other scripts behind equals signs. */
export function formatPersonName(text: string | undefined): string | undefined {
  const scripts = text?.split('=').map((name) => name.replace(/[\^\s]+/g, ' ').trim())
  return scripts?.filter(Boolean).join(' · ') || undefined
}

const collator = new Intl.Collator('en', { sensitivity: 'base' })

/**
 * Whether both can be the name of one person. Many discs write ü as u or ue, or lose such letters, which are a minority. Where names were
 * removed, a number may be all that tells people apart.
 */
export function canBeSameName(one = '', other = ''): boolean {
  const [left, right] = [one, other].map((name) => name.split('=', 1)[0]!) as [string, string]
  const [letters, otherLetters] = [left, right].map((name) => name.toUpperCase().replaceAll(/[^\p{L}\p{M}\p{N}]+|(?<=[AOU])E/gu, '')) as [string, string]
  const [plain, otherPlain] = [left, right].map((name) => name.replaceAll(/[^a-z\d]+/gi, '').toUpperCase()) as [string, string]
  const isMostlyPlain = plain.length * 2 > Math.max(left.length, right.length)
  return (letters !== '' && collator.compare(letters, otherLetters) === 0) || (isMostlyPlain && plain === otherPlain)
}
