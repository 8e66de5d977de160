import { cache } from '@cornerstonejs/core'
import { registerDefaultProviders } from '@cornerstonejs/metadata'
import { beforeEach, expect, it, vi } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { isOpticalReadAborted } from '#shared/errors/read-aborted.ts'
import { makeDicom } from '../../../tests/dicom/make-dicom.ts'
import { headerOfImage } from '../headers/image-header.ts'
import {
  bumpOpticalReadToken, imageIdsForInstance, imageIdsOfInstance, releaseAllTrackedImageIds, releaseImageIdsForSeriesExcept,
  resetTrackedImageIds,
} from './image-ids.ts'
import { getSeriesIssueCounts, resetSeriesIssues } from './issue-tallies.ts'

registerDefaultProviders()

const readFile = vi.fn(async (path: string): Promise<Uint8Array> => new Uint8Array(makeDicom({ PatientID: path })))
vi.stubGlobal('vexa', { readFile })

const instanceAt = (filePath: string, more: Partial<InstanceRecord> = {}): InstanceRecord => ({
  filePath,
  seriesInstanceUID: 'series',
  hasPixelData: true,
  ...more,
})
const isInMemory = (instance: InstanceRecord) => headerOfImage(imageIdsOfInstance(instance)[0]!) !== undefined

beforeEach(() => {
  resetTrackedImageIds()
  releaseImageIdsForSeriesExcept([])
  resetSeriesIssues('series')
  readFile.mockClear()
})

it('names one id for each frame, whenever the frame count becomes known', () => {
  const [single] = imageIdsOfInstance(instanceAt('/a'))
  expect(imageIdsOfInstance(instanceAt('/a', { numberOfFrames: 3 }))).toEqual([single, `${single}&frame=2`, `${single}&frame=3`])
})

it('reads a file once for all who ask, and not again while it is kept', async () => {
  const [a, b] = await Promise.all([imageIdsForInstance(instanceAt('/a')), imageIdsForInstance(instanceAt('/a'))])
  expect(a).toBe(b)
  expect(headerOfImage(a[0]!)?.PatientID).toBe('/a')
  await imageIdsForInstance(instanceAt('/a'))
  expect(readFile).toHaveBeenCalledTimes(1)
})

it('keeps the ids of a released file, and reads it again when it is shown anew', async () => {
  const first = instanceAt('/0', { seriesInstanceUID: 'series0' })
  const before = await imageIdsForInstance(first)
  for (const uid of ['series0', 'series1', 'series2', 'series3']) releaseImageIdsForSeriesExcept([uid])
  expect(isInMemory(first)).toBe(true)
  releaseImageIdsForSeriesExcept(['series4'])
  expect(isInMemory(first)).toBe(false)
  expect(await imageIdsForInstance(first)).toEqual(before)
  expect(isInMemory(first)).toBe(true)
})

it('gives the memory of all files back while a volume still waits for images of theirs', async () => {
  const [first, second] = [instanceAt('/a'), instanceAt('/b')]
  const imageIds = [...(await imageIdsForInstance(first)), ...(await imageIdsForInstance(second))]
  for (const id of imageIds) void cache.putImageLoadObject(id, { promise: new Promise(() => {}) })
  cache.putVolumeSync('growing', { imageIds } as never)
  releaseAllTrackedImageIds()
  expect([first, second].map(isInMemory)).toEqual([false, false])
  expect(imageIds.map((id) => cache.getImageLoadObject(id))).toEqual([undefined, undefined])
  cache.purgeCache()
})

it('never shows the file of an earlier source under the same path', async () => {
  const [before] = await imageIdsForInstance(instanceAt('/disc/IM1'))
  resetTrackedImageIds()
  readFile.mockResolvedValueOnce(new Uint8Array(makeDicom({ PatientID: 'other disc' })))
  const [after] = await imageIdsForInstance(instanceAt('/disc/IM1'))
  expect(headerOfImage(after!)?.PatientID).toBe('other disc')
  releaseImageIdsForSeriesExcept(['series'])
  expect(headerOfImage(before!)).toBeUndefined()
  expect(isInMemory(instanceAt('/disc/IM1'))).toBe(true)
})

it('takes another object in the place of the first for another file, and tells the host which one it wants', async () => {
  const listed = instanceAt('/disc/IM1', { sopInstanceUID: '1.1', isUnread: true })
  const corrected = { ...listed, sopInstanceUID: '1.2', isUnread: undefined }
  const [[first], [refined], [other]] = [listed, { ...listed, isUnread: undefined, patientName: 'Doe' }, corrected].map(imageIdsOfInstance) as [[string], [string], [string]]
  expect([refined === first, other === first, imageIdsOfInstance(listed)[0] === first]).toEqual([true, false, true])
  await imageIdsForInstance(corrected)
  expect(readFile).toHaveBeenLastCalledWith('/disc/IM1', expect.objectContaining({ listed: expect.objectContaining({ sopInstanceUID: '1.2' }) }))
})

it('drops what comes back after the user moved on, without counting it as a failure', async () => {
  const late = imageIdsForInstance(instanceAt('/a'))
  bumpOpticalReadToken()
  await expect(late).rejects.toSatisfy(isOpticalReadAborted)
  expect(isInMemory(instanceAt('/a'))).toBe(false)
  expect(getSeriesIssueCounts('series')).toEqual({})
})

it('counts a failed read and tries again at the next asking', async () => {
  readFile.mockRejectedValueOnce(new Error('EIO'))
  await expect(imageIdsForInstance(instanceAt('/a'))).rejects.toThrow('EIO')
  expect(getSeriesIssueCounts('series')).toEqual({ slice_read_failed: 1 })
  await expect(imageIdsForInstance(instanceAt('/a'))).resolves.toHaveLength(1)
})

it('takes a deflated file for what is in it', async () => {
  readFile.mockResolvedValueOnce(new Uint8Array(makeDicom({ PatientID: 'P7' }, { transferSyntax: 'deflated' })))
  const [id] = await imageIdsForInstance(instanceAt('/deflated'))
  expect(headerOfImage(id!)).toMatchObject({ PatientID: 'P7', Rows: 8, TransferSyntaxUID: '1.2.840.10008.1.2.1' })
})
