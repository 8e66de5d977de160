import { expect, test } from 'vitest'
import { LOCALES } from '#shared/windows/locale.ts'
import { localeResources } from './index.ts'

type Table = { readonly [key: string]: string | readonly string[] | Table }

/** Every text by its key, with what a caller or the page fills in: placeholders and marked-up spans. */
function slotsByKey(table: Table, path = ''): [key: string, slots: readonly string[]][] {
  return Object.entries(table).flatMap(([name, value]): [string, readonly string[]][] => {
    const key = path + name
    if (typeof value === 'string') return [[key, [...new Set(value.match(/\{\{.*?\}\}|<.*?>/g))].toSorted()]]
    return slotsByKey(value as Table, `${key}.`)
  })
}

test.each(['common', 'viewer', 'main'] as const)('%s has the same keys, plurals and placeholders in all languages', (namespace) => {
  const english = slotsByKey(localeResources.en[namespace])
  for (const language of LOCALES) expect(slotsByKey(localeResources[language][namespace])).toEqual(english)

  const keys = new Set(english.map(([key]) => key))
  for (const key of keys) {
    const plural = key.match(/^(.*)_(one|other)$/)
    if (plural) expect(keys).toContain(`${plural[1]}_${plural[2] === 'one' ? 'other' : 'one'}`)
  }
})

test('no text is empty or ends in a stray blank', () => {
  const texts = JSON.stringify(localeResources).match(/"(?:[^"\\]|\\.)*"/g) ?? []
  expect(texts.filter((text) => text === '""' || text.endsWith(' "'))).toEqual([])
})

/** The page knows the host's export errors by their English words. */
test('English export errors read the same in host and pages', () => {
  expect(localeResources.en.common.exportErrors).toMatchObject(localeResources.en.main.exportErrors)
})
