import { expect, test } from 'vitest'
import { parseWindowsOpticalList } from './disc-drives.ts'

test('the drives of Windows, with and without a disc', () => {
  const drives = parseWindowsOpticalList('D:|1\r\ne:|0\n|1\n\nF:\n')
  expect(drives.map(({ mountPath, hasMedia }) => [mountPath, hasMedia])).toEqual([['D:\\', true], ['E:\\', false], ['F:\\', true]])
})
