/**
 * Errors now and then quote what they stumbled over. The words of the open files, from their paths to their patients'
 * names, are therefore taken out of an error's text before it leaves the machine.
 */
import { MAX_MESSAGE, sanitizeErrorText } from '#shared/errors/error-text.ts'

/** Records count with all their texts. They are asked for only when an error is reported, which is seldom. */
let openFiles: () => Iterable<unknown> = () => []

export function setOpenFiles(files: () => Iterable<unknown>): void {
  openFiles = files
}

/** Those that long are blanked already. */
const NUMBER = /^[\d.]{6,}$/
const WORD = /[\p{L}\p{M}\p{N}]+/gu

/** Files write the same name with and without its accents, and the dotless i as either of the two. */
const plain = (text: string) => text.normalize('NFKD').replace(/\p{M}/gu, '').replaceAll('ı', 'i').toLowerCase()
const wordsOf = (text: string) => (plain(text).match(WORD) ?? []).filter((word) => word.length > 1)

/** The program's own errors are in English. A word in other letters can only come out of a file. */
const isForeign = (word: string) => /[^\w]/.test(word)

export function withoutPrivateWords(text: string, files: Iterable<unknown>): string {
  const known = new Set<string>()
  const withhold = new Set<string>()
  const asked = new Set(wordsOf(text))
  for (const file of files) {
    for (const value of typeof file === 'object' && file !== null ? Object.values(file) : [file]) {
      // Most texts are the same in all files of a study.
      if (typeof value !== 'string' || known.has(value) || NUMBER.test(value)) continue
      known.add(value)
      for (const word of wordsOf(value)) if (asked.has(word)) withhold.add(word)
    }
  }
  const rest = text.replace(WORD, (word) => (isForeign(word) || withhold.has(word.toLowerCase()) ? '' : word))
  return rest.replace(/\s+/g, ' ').trim()
}

export function errorTextForReport(value: unknown): string | undefined {
  const text = sanitizeErrorText(value)
  // Half a name is not recognised as one.
  const whole = text?.length === MAX_MESSAGE ? text.replace(/\S+$/, '') : text
  return whole && (withoutPrivateWords(whole, openFiles()) || undefined)
}
