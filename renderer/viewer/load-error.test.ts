import { expect, it } from 'vitest'
import { redactLogText } from './load-error.ts'

it.each([
  ['C:\\Studies\\Doe Jane\\CT\\IM0001 is gone', '[redacted]/IM0001 is gone'],
  ['no access to /home/doe/ct/IM0001', 'no access to [redacted]/IM0001'],
  ['/IM0001', '/IM0001'],
])('keeps folders, which may name a patient, out of the log: %s', (text, redacted) => {
  expect(redactLogText(text)).toBe(redacted)
})
