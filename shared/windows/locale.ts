/** The program's languages, by their tags. The first one is used for users of any other language. */
export const LOCALES = ['en', 'tr'] as const

export type Locale = (typeof LOCALES)[number]

export function isLocale(value: unknown): value is Locale {
  return LOCALES.some((locale) => locale === value)
}

/** The program's language for any language tag, such as tr_TR or en-GB. */
export function localeForTag(tag: string): Locale {
  return LOCALES.find((locale) => tag.toLowerCase().startsWith(locale)) ?? LOCALES[0]
}
