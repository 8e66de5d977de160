import { expect, it, vi } from 'vitest'
import type { CaptureParams } from '../job/capture-params.ts'
import { copyPicture } from './copy-picture.ts'
import { takePicture } from './take-picture.ts'

vi.mock('./take-picture.ts', () => ({ takePicture: vi.fn(() => Promise.resolve('pixels')) }))
vi.mock('../formats/encode-picture.ts', () => ({ encodePicture: () => Promise.resolve('image') }))

it.each([true, false])('copies an image without its patient, whatever it is asked for, and says truly whether it is there: %s', async (ok) => {
  vi.stubGlobal('vexa', { copyImageToClipboard: () => Promise.resolve({ ok }) })
  const asked = { viewportId: 'cell', anonymize: false, includeLabels: true } as CaptureParams
  expect(await copyPicture(asked)).toBe(ok)
  expect(vi.mocked(takePicture).mock.lastCall?.[0]).toMatchObject({ viewportId: 'cell', anonymize: true, includeLabels: false })
})

it('leaves the last of several copies in the clipboard, however long an earlier one takes', async () => {
  const ends: (() => void)[] = []
  const copyImageToClipboard = vi.fn(() => new Promise((resolve) => ends.push(() => resolve({ ok: true }))))
  vi.stubGlobal('vexa', { copyImageToClipboard })
  const asked = { viewportId: 'cell' } as CaptureParams
  const first = copyPicture(asked)
  await vi.waitFor(() => expect(copyImageToClipboard).toHaveBeenCalledTimes(1))
  const last = copyPicture(asked)
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(copyImageToClipboard).toHaveBeenCalledTimes(1)
  ends[0]!()
  await vi.waitFor(() => expect(copyImageToClipboard).toHaveBeenCalledTimes(2))
  ends[1]!()
  expect(await Promise.all([first, last])).toEqual([true, true])
})
