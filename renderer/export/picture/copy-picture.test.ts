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
  expect(takePicture).toHaveBeenLastCalledWith(expect.objectContaining({ viewportId: 'cell', anonymize: true, includeLabels: false }))
})
