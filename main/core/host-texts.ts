/**
 * The host's language, and the texts of its own dialogs and errors. One language for all windows: the system's
 * at first, then the one that a page sent last.
 */
import { spawnSync } from 'node:child_process'
import { localeResources } from '#resources/locales/index.ts'
import { isLocale, localeForTag, type Locale } from '#shared/windows/locale.ts'
import { handle } from './requests.ts'

type Texts = (typeof localeResources)['en']['main']
type MainTextKey = { [G in keyof Texts]: `${G}.${keyof Texts[G] & string}` }[keyof Texts]

function systemLanguage(): string {
  if (process.platform === 'darwin') {
    // On macOS Node knows the language only from the environment, and a program that the Finder starts has none there.
    const { status, stdout } = spawnSync('/usr/bin/defaults', ['read', '-g', 'AppleLocale'], { encoding: 'utf8' })
    if (status === 0) return stdout
  }
  return Intl.DateTimeFormat().resolvedOptions().locale
}

let locale = localeForTag(systemLanguage())

function getMainLocale(): Locale {
  return locale
}

/** Answers the language in force; anything but a language of ours changes nothing. */
export function setMainLocale(next: unknown): Locale {
  if (isLocale(next)) locale = next
  return locale
}

export function tMain(key: MainTextKey, values: Readonly<Record<string, string | number>> = {}): string {
  const [group, name] = key.split('.') as [keyof Texts, string]
  const text = (localeResources[locale].main[group] as Readonly<Record<string, string>>)[name] ?? key
  return text.replace(/\{\{(\w+)\}\}/g, (placeholder, value: string) => String(values[value] ?? placeholder))
}

export function registerLocaleRequests() {
  return handle({
    'locale:get': getMainLocale,
    'locale:set': setMainLocale,
  })
}
