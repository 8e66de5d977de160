import { expect, test } from 'vitest'
import { nameOfBytes, systemPath } from './raw-names.ts'

test.skipIf(process.platform === 'win32')('A folder named in an old character set stays below one that is not, and leads back to its bytes', () => {
  const folder = Buffer.from('/home/Jürgen')
  const file = Buffer.concat([folder, Buffer.from('/M\xfcller/IM1', 'latin1')])
  expect(nameOfBytes(file)).toMatch(/^\/home\/Jürgen\/M/)
  expect(systemPath(nameOfBytes(file))).toEqual(file)
  expect(systemPath('/chosen\uDC2F..'), 'a slash that only the system would see').toBe('/chosen\uDC2F..')
})
