/** Makes a DICOM name readable: DOE^JOHN^^, which may be followed by the same name in other scripts behind equals signs. */
export function formatPersonName(text: string | undefined): string | undefined {
  const scripts = text?.split('=').map((name) => name.replace(/[\^\s]+/g, ' ').trim())
  return scripts?.filter(Boolean).join(' · ') || undefined
}

/**
 * The letters of a name and no more: devices write Grün^Eva as GRÜN, EVA, as GRUN or as GRUEN, and some add it in other scripts. Where names
 * were removed, a number may be all that tells people apart.
 */
export function lettersOfName(name = ''): string {
  const scripts = name.split('=').map((one) => one.normalize('NFKD').toUpperCase().replaceAll(/[^\p{L}\p{M}\p{N}]+|[\u0300-\u036f]+|(?<=[AOU])E/gu, ''))
  return scripts.find(Boolean) ?? ''
}

/**
 * The name as a person bears it everywhere. Titles stand behind it, or with the first name where a form had no field for them, and only some
 * hospitals write them.
 */
export function withoutTitles(name = ''): string {
  const scripts = name.split('=').map((script) => script.split('^', 3).join('^'))
  return scripts.join('=').replaceAll(/(?<!\p{L})(?:(?:uzm|op)\.?\s*dr|prof|do[çc]|dr)(?!\p{L})\.?(?:\s*med\b\.?)?/giu, '')
}

/** Whether both can be the name of one person. Many discs lose the letters that English lacks, which are a minority. */
export function canBeSameName(one?: string, other?: string): boolean {
  const names = [one, other].map(withoutTitles)
  const [letters, otherLetters] = names.map(lettersOfName)
  const [left, right] = names.map((name) => name.split('=', 1)[0]!) as [string, string]
  const [plain, otherPlain] = [left, right].map((name) => name.replaceAll(/[^a-z\d]+/gi, '').toUpperCase()) as [string, string]
  const isMostlyPlain = plain.length * 2 > Math.max(left.length, right.length)
  return (letters !== '' && letters === otherLetters) || (isMostlyPlain && plain === otherPlain)
}

/** A letter of a script other than Latin. Accents and the signs among them are what is left of such letters in a wrong character set. */
const OTHER_LETTER = /[^\0-\u036f\p{Script=Latin}\P{L}]/u

/** Whether only one name is in Latin letters, or in none but question marks. Then the letters do not tell people apart. */
export function areInOtherLetters(one = '', other = ''): boolean {
  const [left, right] = [one, other].map((name) => name.split('=', 1)[0]!) as [string, string]
  return left.trim() !== '' && right.trim() !== '' && OTHER_LETTER.test(left) !== OTHER_LETTER.test(right)
}
