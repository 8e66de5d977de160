import { expect, it } from 'vitest'
import { parseDicomLimitCode } from '#shared/limits.ts'
import { makeDicom } from '../../../tests/dicom/make-dicom.ts'
import { withoutDeflation } from './deflated-file.ts'

const bytesOf = (file: Buffer) => new Uint8Array(file)

it('inflates to the file that it would be without deflation', async () => {
  const plain = bytesOf(makeDicom({ PatientID: 'P7' }))
  expect(await withoutDeflation(bytesOf(makeDicom({ PatientID: 'P7' }, { transferSyntax: 'deflated' })))).toEqual(plain)
  expect(await withoutDeflation(plain)).toBe(plain)
})

it('bears a padded stream, and refuses a damaged one and one that swells beyond the limit', async () => {
  const deflated = makeDicom({}, { transferSyntax: 'deflated' })
  const padded = Buffer.concat([deflated, Buffer.alloc(1)])
  expect(await withoutDeflation(bytesOf(padded))).toEqual(await withoutDeflation(bytesOf(deflated)))
  await expect(withoutDeflation(bytesOf(deflated.subarray(0, -20)))).rejects.toThrow()
  await expect(withoutDeflation(bytesOf(deflated), 100)).rejects.toSatisfy((error) => parseDicomLimitCode(error) === 'fileTooLarge')
})
