import { expect, it } from 'vitest'
import { redactLogText } from './log-text.ts'

it.each([
  ['read C:\\Scans\\Doe John\\IM0001', 'read [redacted]/IM0001'],
  ['C:\\Studies\\Doe Jane\\CT\\IM0001 is gone', '[redacted]/IM0001 is gone'],
  ['open /home/a/b.dcm: denied', 'open [redacted]/b.dcm: denied'],
  ["ENOENT: no such file, open '/scans/Doe Jane/CT 1/IM 1'", "ENOENT: no such file, open '[redacted]/IM 1'"],
  ['read /scans/Doe Jane/IM1 twice', 'read [redacted]/IM1 twice'],
  ['read C:/Scans/Doe Jane/IM1', 'read C:[redacted]/IM1'],
  ["open '/scans/O'Neil Ann/x' or \"/scans/Doe, Jane/y\"", "open '[redacted]/x' or \"[redacted]/y\""],
  ['from /scans/Doe Jane/x to /new/y', 'from [redacted]/x to [redacted]/y'],
  ['CT/Doe/IM1 is 1/2 of 3/4', 'CT[redacted]/IM1 is 1/2 of 3/4'],
  ['free space in /tmp', 'free space in /tmp'],
])('%s', (text, expected) => {
  expect(redactLogText(text)).toBe(expected)
})

it('takes long hostile lines in its stride', () => {
  const started = performance.now()
  for (const piece of ['/a', 'a/', '/a ', "'/a/", "'/", 'C:\\a', '/ ']) redactLogText(piece.repeat(20_000))
  expect(performance.now() - started).toBeLessThan(2000)
})
