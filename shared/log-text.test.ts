import { expect, it } from 'vitest'
import { redactLogText } from './log-text.ts'

it.each([
  ['read C:\\Scans\\Doe John\\IM0001', 'read [redacted]/IM0001'],
  ['C:\\Studies\\Doe Jane\\CT\\IM0001 is gone', '[redacted]/IM0001 is gone'],
  ['open /home/a/b.dcm: denied', 'open [redacted]/b.dcm: denied'],
  ['free space in /tmp', 'free space in /tmp'],
])('%s', (text, expected) => {
  expect(redactLogText(text)).toBe(expected)
})
