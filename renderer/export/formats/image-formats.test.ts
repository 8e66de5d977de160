import { getFixedT, init } from 'i18next'
import { expect, test } from 'vitest'
import { localeResources } from '#resources/locales/index.ts'
import { IMAGE_FORMATS } from './image-formats.ts'

await init({ resources: localeResources, defaultNS: 'common' })

test.each(Object.keys(localeResources))('the choice of a single image names every format in "%s"', (language) => {
  const t = getFixedT(language, 'common')
  expect(t('exportModal.kindCurrent')).toContain(`(${Object.values(IMAGE_FORMATS).map(({ name }) => t(name)).join(' / ')})`)
})
