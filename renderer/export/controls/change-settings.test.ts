import { expect, test } from 'vitest'
import { DEFAULT_EXPORT_SETTINGS } from '#shared/windows/export-settings.ts'
import { changeSettings } from './change-settings.ts'

test('an anonymous export switches off the labels, and they stay off until the user switches them on', () => {
  const anonymous = changeSettings(DEFAULT_EXPORT_SETTINGS, 'anonymize', true)
  expect(anonymous).toEqual({ ...DEFAULT_EXPORT_SETTINGS, anonymize: true, includeLabels: false })
  expect(changeSettings(anonymous, 'anonymize', false)).toMatchObject({ anonymize: false, includeLabels: false })
})
