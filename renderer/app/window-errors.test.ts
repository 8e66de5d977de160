import { expect, test } from 'vitest'
import { isHarmlessRejection } from './window-errors.ts'

test('only a decoder at the end of a truncated file is passed over', () => {
  const text = 'Stream has insufficient data: requested 4 bytes at offset 1024'
  expect([text, new Error(text)].map(isHarmlessRejection)).toEqual([true, true])
  expect([new Error('Stream has insufficient data'), undefined, {}].map(isHarmlessRejection)).toEqual([false, false, false])
})
