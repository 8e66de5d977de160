import { expect, test } from 'vitest'
import { DEFAULT_EXPORT_SETTINGS } from '#shared/windows/export-settings.ts'
import { changeSettings } from './change-settings.ts'

test('whoever wants nobody named loses the labels, and gets them back only by asking', () => {
  const anonymous = changeSettings(DEFAULT_EXPORT_SETTINGS, 'anonymize', true)
  expect(anonymous).toEqual({ ...DEFAULT_EXPORT_SETTINGS, anonymize: true, includeLabels: false })
  expect(changeSettings(anonymous, 'anonymize', false)).toMatchObject({ anonymize: false, includeLabels: false })
})
