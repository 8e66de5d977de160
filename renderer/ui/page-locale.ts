/** The page's language and its texts. Components read texts with `useTranslation`, everything else with `i18n.t`. */
import { createInstance } from 'i18next'
import { initReactI18next, useTranslation } from 'react-i18next'
import { isLocale, localeForTag, type Locale } from '#shared/windows/locale.ts'
import { localeResources, SETTINGS_IN_TEXTS } from '#resources/locales/index.ts'
import { isolated } from './isolated.ts'
import { withOwnKeys } from './keys/own-keys.ts'
import { readStored, writeStored } from './page-storage.ts'

const STORAGE_KEY = 'orvelle-locale'

export const i18n = createInstance()

void i18n.use(initReactI18next).use({ type: 'postProcessor', name: 'ownKeys', process: withOwnKeys }).init({
  lng: storedLocale() ?? 'en',
  fallbackLng: 'en',
  ns: ['common', 'viewer'],
  defaultNS: 'common',
  resources: localeResources,
  // The tables of texts are already in memory, so the first render has its texts.
  initAsync: false,
  postProcess: 'ownKeys',
  // React itself escapes what it shows, but a name may be written in another direction than the text around it.
  interpolation: { escape: isolated, defaultVariables: SETTINGS_IN_TEXTS },
})

function storedLocale(): Locale | undefined {
  const stored = readStored(STORAGE_KEY)
  return isLocale(stored) ? stored : undefined
}

/** The language that was chosen last. At the very first start it is that of the operating system, which only the host knows. */
async function getInitialRendererLocale(): Promise<Locale> {
  return storedLocale() ?? (await vexa.getLocale())
}

function apply(locale: Locale): void {
  void i18n.changeLanguage(locale)
  // Style sheets that write in capitals, hyphenation and screen readers depend on this attribute.
  document.documentElement.lang = locale
}

/** The host's own dialogs are in the language of the page. */
function tellHost(locale: Locale): void {
  vexa.setLocale(locale).catch((error: unknown) => console.warn('The host keeps its language:', error))
}

function setLocale(locale: Locale): void {
  apply(locale)
  writeStored(STORAGE_KEY, locale)
  tellHost(locale)
}

/** Chooses the language of the page and loads its texts. Must be called once per page, before anything is rendered. */
export async function startLocale(): Promise<void> {
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key === STORAGE_KEY && isLocale(newValue)) apply(newValue)
  })
  try {
    setLocale(await getInitialRendererLocale())
  } catch (error) {
    console.warn('The page starts in English:', error)
    apply('en')
  }
}

export const pageLocale = (): Locale => localeForTag(i18n.language)

export function useLocale() {
  useTranslation()
  return { locale: pageLocale(), setLocale }
}
