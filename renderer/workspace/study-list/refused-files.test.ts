import { expect, it } from 'vitest'
import { refusedFolders } from './refused-files.ts'

it.each([
  ['/exam', ['/exam/a.dcm', '/exam/CT/1/b.dcm', '/exam/CT/1/c.dcm'], { '': ['a.dcm'], 'CT/1': ['b.dcm', 'c.dcm'] }],
  ['D:\\', ['D:\\CT\\a.dcm'], { CT: ['a.dcm'] }],
  ['/exam', ['/exam-2/a.dcm', '/b.dcm'], { '/exam-2': ['a.dcm'], '': ['b.dcm'] }],
])('below %s', (opened, paths, expected) => {
  const refusals = paths.map((filePath) => ({ filePath, reason: 'unparsable' as const }))
  expect(Object.fromEntries(refusedFolders(refusals, opened).map(({ folder, files }) => [folder, files.map(({ name }) => name)]))).toEqual(expected)
})
