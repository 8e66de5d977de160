/**
 * Takes the words of the open files out of an error's text before it leaves the machine, from their paths to their
 * patients' names. Errors now and then quote what caused them.
 */
import { MAX_MESSAGE, sanitizeErrorText } from '#shared/errors/error-text.ts'

/**
 * Answers the records and paths of the open files. All texts in a record count. The function is called only when an
 * error is reported, which is seldom.
 */
let openFiles: () => Iterable<unknown> = () => []

export function setOpenFiles(files: () => Iterable<unknown>): void {
  openFiles = files
}

/** Long numbers are no words to look for: all of them are blanked anyway, whomever they belong to. */
const NUMBER = /^[\d.]{6,}$/
const WORD = /[\p{L}\p{M}\p{N}]+/gu

/** Files write the same name with and without its accents, and a dotless i as either i. */
const plain = (text: string) => text.normalize('NFKD').replace(/\p{M}/gu, '').replaceAll('ı', 'i').toLowerCase()
const wordsOf = (text: string) => (plain(text).match(WORD) ?? []).filter((word) => word.length > 1)

/** Programs glue names together, as in "QuuxZelda". Where no capital letter parts them, only names of this length are looked for. */
const LEAST_GLUED = 4
const partsOf = (word: string) => [word, ...word.split(/(?<=\p{Ll})(?=\p{Lu})/u)].map(plain)

/** The program's own errors are in English, so a word in other letters can only come from a file. */
const isForeign = (word: string) => /[^\w]/.test(word)

export function withoutPrivateWords(text: string, files: Iterable<unknown>): string {
  const known = new Set<string>()
  const words = new Set<string>()
  for (const file of files) {
    for (const value of typeof file === 'object' && file !== null ? Object.values(file) : [file]) {
      // Most texts are the same in all files of a study, so each is taken apart only once.
      if (typeof value !== 'string' || known.has(value) || NUMBER.test(value)) continue
      known.add(value)
      for (const word of wordsOf(value)) words.add(word)
    }
  }
  const long = [...words].filter((word) => word.length >= LEAST_GLUED)
  const isPrivate = (word: string) => partsOf(word).some((part) => words.has(part)) || long.some((each) => plain(word).includes(each))
  const rest = text.replace(WORD, (word) => (isForeign(word) || isPrivate(word) ? '' : word))
  return rest.replace(/\s+/g, ' ').trim()
}

export function errorTextForReport(value: unknown): string | undefined {
  const text = sanitizeErrorText(value)
  // A text of full length may end in half a word, which would not be recognised as part of a name.
  const whole = text?.length === MAX_MESSAGE ? text.replace(/\S+$/, '') : text
  return whole && (withoutPrivateWords(whole, openFiles()) || undefined)
}
