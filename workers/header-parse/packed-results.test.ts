import { expect, test } from 'vitest'
import type { HeaderParseResult } from './parse-file.ts'
import { packResults, unpackResults } from './packed-results.ts'

test('results arrive as they were, whatever stands before them', () => {
  const image = { filePath: '/a/1', seriesInstanceUID: '1.2', rows: 512, pixelSpacing: [1, 2] as const, hasPixelData: true }
  const results: HeaderParseResult[] = [
    { refusal: 'notDicom' },
    { instance: image },
    { instance: { ...image, filePath: '/a/2', pixelSpacing: [1, 2] } },
    { refusal: 'empty' },
    { instance: { ...image, filePath: '/a/3', pixelSpacing: [1, 3], instanceNumber: 3 } },
    { instance: { filePath: '/a/4', hasPixelData: false } },
    { instance: { filePath: '/a/4', hasPixelData: false } },
  ]
  const text = packResults(results)
  expect(unpackResults(text)).toEqual(results)
  expect(text.match(/512/g)).toHaveLength(1)
})
