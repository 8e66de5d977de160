/*
 * Checks the host's language and texts. The language is module state, so the steps of the first
 * test build on each other.
 */
import { expect, test } from 'vitest'
import { localeForTag } from '#shared/windows/locale.ts'
import { setMainLocale, tMain } from './host-texts.ts'

test('the texts follow the language that a page sent last, and nothing else changes it', () => {
  expect(setMainLocale('tr')).toBe('tr')
  expect(tMain('dialog.openFolderTitle')).toBe('DICOM Klasörü Aç')
  // A refused value answers the language in force, which is 'tr' only because it was set above.
  for (const stray of ['de', 'EN', 1, undefined]) expect(setMainLocale(stray)).toBe('tr')
  expect(setMainLocale('en')).toBe('en')
  expect(tMain('dialog.openFolderTitle')).toBe('Open DICOM Folder')
  expect(tMain('dialog.driveLabel', { id: 'E:' })).toBe('CD/DVD (E:)')
})

test.each([
  ['tr_TR', 'tr'],
  ['TR-tr', 'tr'],
  ['en-GB', 'en'],
  ['az-Latn', 'en'],
  ['', 'en'],
])('a system in %j starts in %s', (tag, locale) => {
  expect(localeForTag(tag)).toBe(locale)
})
