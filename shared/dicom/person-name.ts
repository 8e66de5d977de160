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

/** Titles stand behind the names of a person, and only some hospitals write them. */
const withoutTitles = (name = '') => name.split('=').map((script) => script.split('^', 3).join('^'))

/** Whether both can be the name of one person. Many discs lose the letters that English lacks, which are a minority. */
export function canBeSameName(one?: string, other?: string): boolean {
  const scripts = [one, other].map(withoutTitles)
  const [letters, otherLetters] = scripts.map((names) => lettersOfName(names.join('=')))
  const [left, right] = scripts.map(([first = '']) => first) as [string, string]
  const [plain, otherPlain] = [left, right].map((name) => name.replaceAll(/[^a-z\d]+/gi, '').toUpperCase()) as [string, string]
  const isMostlyPlain = plain.length * 2 > Math.max(left.length, right.length)
  return (letters !== '' && letters === otherLetters) || (isMostlyPlain && plain === otherPlain)
}
