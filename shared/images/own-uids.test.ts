import { expect, it } from 'vitest'
import type { InstanceRecord } from './instance-record.ts'
import { withOwnUids } from './own-uids.ts'

const series = (...uids: (string | undefined)[]) =>
  uids.map((sopInstanceUID, index): InstanceRecord => ({ filePath: `/${index}`, hasPixelData: true, sopInstanceUID, instanceNumber: index + 1 }))
const uidsOf = (...uids: (string | undefined)[]) => withOwnUids(series(...uids)).map(({ sopInstanceUID }) => sopInstanceUID)

it('tells images apart that share a UID or have none, whichever of them was found first', () => {
  expect(uidsOf('1.1', '1.2', '1.1')).toEqual(['1.1 1', '1.2', '1.1 3'])
  expect(uidsOf(undefined, '1.2')).toEqual(['1', '1.2'])
  const unnumbered = [0, 2.5].map((z): InstanceRecord => ({ filePath: `/${z}`, hasPixelData: true, imagePositionPatient: [-90, 40, z] }))
  expect(withOwnUids(unnumbered).map(({ sopInstanceUID }) => sopInstanceUID)).toEqual(['-90 40 0', '-90 40 2.5'])
  const usual = series('1.1', '1.2')
  expect(withOwnUids(usual)).toBe(usual)
})
