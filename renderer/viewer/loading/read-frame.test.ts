import { registerDefaultProviders } from '@cornerstonejs/metadata'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { OPTICAL_READ_ABORTED } from '#shared/errors/read-aborted.ts'
import { SOURCE_CHANGED } from '#shared/errors/source-changed.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { makeDicom } from '../../../tests/dicom/make-dicom.ts'
import { readFrame } from './read-frame.ts'
import { stackFramesOf } from './stack-frames.ts'

registerDefaultProviders()
const readFile = vi.fn<() => Promise<Uint8Array>>()
vi.stubGlobal('vexa', { readFile, hasFileGrown: async () => false })

let files = 0
const nextFrame = (more: Partial<InstanceRecord> = {}) => stackFramesOf([{ filePath: `/${++files}`, hasPixelData: true, ...more }])[0]!
/** A file without an image. Reading it fails at once, with a reason of its own. */
const document = new Uint8Array(makeDicom({ PixelData: undefined }))
const refusal = new Error('EIO')
const dropped = new Error(OPTICAL_READ_ABORTED)
const changed = new Error(SOURCE_CHANGED)

beforeEach(() => {
  vi.useFakeTimers()
  readFile.mockReset()
})
afterEach(() => vi.useRealTimers())

it.each([
  ['asks again for a file that was refused', [refusal, refusal, document], true, 'frame', 3],
  ['gives up after the third refusal', [refusal, refusal, refusal], true, 'refused', 3],
  ['asks only once where there is no time', [refusal], false, 'refused', 1],
  ['does not count reads that were dropped for another series', [dropped, dropped, dropped, dropped, document], true, 'frame', 5],
  ['does not ask again for what it may not read', [new Error('PATH_NOT_GRANTED')], true, 'file', 1],
  ['does not ask again for a file that another one has replaced', [changed], true, 'refused', 1],
])('%s', async (_, answers, isPatient, lost, reads) => {
  for (const answer of answers) {
    if (answer instanceof Error) readFile.mockRejectedValueOnce(answer)
    else readFile.mockResolvedValueOnce(answer)
  }
  const outcome = readFrame(nextFrame(), { isWanted: () => true, isPatient })
  await vi.runAllTimersAsync()
  expect(await outcome).toMatchObject({ ok: false, lost })
  expect(readFile).toHaveBeenCalledTimes(reads)
})

it('gives the headers time to correct a wrong DICOMDIR', async () => {
  readFile.mockRejectedValueOnce(changed).mockResolvedValueOnce(document)
  const outcome = readFrame(nextFrame({ isUnread: true }), { isWanted: () => true })
  await vi.runAllTimersAsync()
  expect(await outcome).toMatchObject({ lost: 'frame' })
})

it('stops asking once nobody wants the image any more', async () => {
  readFile.mockRejectedValue(refusal)
  let isWanted = true
  const outcome = readFrame(nextFrame(), { isWanted: () => isWanted })
  await vi.advanceTimersByTimeAsync(100)
  isWanted = false
  await vi.runAllTimersAsync()
  expect([await outcome, readFile.mock.calls.length]).toEqual([undefined, 1])
})
