export type Locale = 'en' | 'tr'

export function isLocale(value: unknown): value is Locale {
  return value === 'en' || value === 'tr'
}

/** The program's language for a language tag of the operating system, such as tr_TR or en-GB. */
export function resolveLocaleFromOs(tag: string): Locale {
  return tag.toLowerCase().startsWith('tr') ? 'tr' : 'en'
}
