/// <reference types="i18next" />
/**
 * Every text that the program shows. A group of texts is one file per language; a new group is added to the
 * namespace's table in both languages. Keys are checked where they are used: `t('viewer:layout.emptyCell')`.
 */
import { SUPPORT_EMAIL, WEBSITE_URL } from '#shared/settings/build-settings.ts'
import type { Locale } from '#shared/windows/locale.ts'
import type { Translation } from '../translation.ts'
import { enCommon } from './en/common.ts'
import { enMain } from './en/main.ts'
import { enViewer } from './en/viewer.ts'
import { trCommon } from './tr/common.ts'
import { trMain } from './tr/main.ts'
import { trViewer } from './tr/viewer.ts'

/** "main" holds the host's own dialogs and errors; the pages read the other two. */
export const localeResources = {
  en: { common: enCommon, viewer: enViewer, main: enMain },
  tr: { common: trCommon, viewer: trViewer, main: trMain },
} as const satisfies Record<Locale, Translation<{ common: typeof enCommon; viewer: typeof enViewer; main: typeof enMain }>>

/** Placeholders that every text may use without being handed a value. */
export const SETTINGS_IN_TEXTS = { website: new URL(WEBSITE_URL).host, supportEmail: SUPPORT_EMAIL }

declare module 'i18next' {
  interface CustomTypeOptions {
    defaultNS: 'common'
    resources: (typeof localeResources)['en']
  }
}
