import { expect, it } from 'vitest'
import { parseDicomLimitCode } from '#shared/settings/limits.ts'
import { makeDicom } from '../../../tests/dicom/make-dicom.ts'
import { inflateFile, isDeflated } from './inflate-file.ts'

const bytesOf = (file: Buffer) => new Uint8Array(file)

it('inflates the data set behind the meta header', async () => {
  const dataSet = makeDicom({ PatientID: 'P7' }, { meta: false })
  const inflated = await inflateFile(bytesOf(makeDicom({ PatientID: 'P7' }, { transferSyntax: 'deflated' })))
  expect(Buffer.from(inflated.subarray(-dataSet.length))).toEqual(dataSet)
  expect(isDeflated(bytesOf(makeDicom()))).toBe(false)
})

it('refuses a damaged stream and one that swells beyond the limit', async () => {
  const deflated = makeDicom({}, { transferSyntax: 'deflated' })
  await expect(inflateFile(bytesOf(deflated.subarray(0, -20)))).rejects.toThrow()
  await expect(inflateFile(bytesOf(deflated), 100)).rejects.toSatisfy((error) => parseDicomLimitCode(error) === 'fileTooLarge')
})
