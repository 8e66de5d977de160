import { expect, it } from 'vitest'
import { scannedShare } from './scanned-share.ts'

it.each([
  [0, 200, 0.02],
  [50, 200, 0.25],
  [200, 200, 0.99],
  [0, undefined, 0.08],
  [99, undefined, 0.64],
  [100_000, undefined, 0.95],
])('%d of %s files', (filesProcessed, totalFilesExpected, share) => {
  const progress = { filesProcessed, dicomFilesFound: 0, ...(totalFilesExpected && { totalFilesExpected }) }
  expect(scannedShare(progress)).toBeCloseTo(share, 2)
})
