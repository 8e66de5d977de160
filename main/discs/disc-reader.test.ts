import { expect, test } from 'vitest'
import { createDiscReader } from './disc-reader.ts'

/** Answers each read when told to. */
function slowReader() {
  const asked: string[] = []
  let answer = (_error?: Error) => {}
  const reader = createDiscReader((file) => {
    asked.push(file)
    return new Promise((resolve, reject) => (answer = (error) => (error ? reject(error) : resolve(Buffer.from(file)))))
  })
  const finishRead = async (error?: Error) => {
    answer(error)
    await new Promise((resolve) => setImmediate(resolve))
  }
  return { reader, asked, finishRead }
}

test('one file at a time: the newest that a page waits for, the older ones, then what is read ahead', async () => {
  const { reader, asked, finishRead } = slowReader()
  const reads = [reader.readAhead('a'), reader.readAhead('b'), reader.readAhead('c'), reader.read('d'), reader.read('e'), reader.read('c')]
  expect(asked).toEqual(['a'])
  for (const _ of reads) await finishRead()
  expect(asked).toEqual(['a', 'c', 'e', 'd', 'b'])
  expect((await Promise.all(reads)).map(String)).toEqual(['a', 'b', 'c', 'd', 'e', 'c'])
})

test('a file that cannot be read fails alone; leaving the disc ends all waiting', async () => {
  const { reader, finishRead } = slowReader()
  const reads = Promise.allSettled([reader.read('a'), reader.read('b'), reader.read('c')])
  await finishRead(new Error('scratched'))
  reader.close()
  const reasons = (await reads).map((read) => read.status === 'rejected' && String(read.reason))
  expect(reasons).toEqual(['Error: scratched', 'Error: OPTICAL_READ_ABORTED', 'Error: OPTICAL_READ_ABORTED'])
  await expect(reader.read('a')).rejects.toThrow('OPTICAL_READ_ABORTED')
})
