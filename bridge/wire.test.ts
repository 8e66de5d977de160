import { expect, test } from 'vitest'
import { createMessageReader, encodeMessage, type Frame, type ToPage } from './wire.ts'

function read(frames: readonly Frame[]): ToPage[] {
  const messages: ToPage[] = []
  const take = createMessageReader<ToPage>((message) => messages.push(message))
  for (const frame of frames) take(typeof frame === 'string' ? frame : new Uint8Array(frame))
  return messages
}
const cross = (value: unknown) => read(encodeMessage({ kind: 'reply', id: 1, value } as ToPage))[0]

test('bytes cross anywhere in a message and leave the original alone', () => {
  const value = {
    data: new Uint8Array([1, 2, 3]),
    list: [{ name: 'ş', part: Buffer.from('ab') }, null, new Uint8Array(0)],
    deep: { plain: [1, 'x', true] },
  }
  const before = structuredClone(value)
  expect(cross(value)).toEqual({ kind: 'reply', id: 1, value: { ...value, list: [{ name: 'ş', part: new Uint8Array([97, 98]) }, null, new Uint8Array(0)] } })
  expect(value.data).toEqual(before.data)
  expect(cross(new Uint8Array([9]))).toEqual({ kind: 'reply', id: 1, value: new Uint8Array([9]) })
})

test('other binary values are refused rather than spoilt', () => {
  expect(() => cross({ samples: new Float64Array(2) })).toThrow(TypeError)
})

test('floats arrive as floats, wherever their bytes begin in memory', () => {
  const all = new Float32Array([9, 0.5, -1.25])
  const frames = encodeMessage({ kind: 'reply', id: 1, value: [{ samples: all.subarray(1) }, new Uint8Array([7])] } as ToPage)
  const unaligned = frames.map((frame) => (typeof frame === 'string' ? frame : new Uint8Array([0, ...frame]).subarray(1)))
  const messages: ToPage[] = []
  const take = createMessageReader<ToPage>((message) => messages.push(message))
  for (const frame of unaligned) take(frame)
  expect(messages).toEqual([{ kind: 'reply', id: 1, value: [{ samples: new Float32Array([0.5, -1.25]) }, new Uint8Array([7])] }])
})

const head = (...keyPaths: unknown[]) => JSON.stringify({ message: { value: {} }, keyPaths, floats: [] })

test.each<[string, Frame[]]>([
  ['a key of a prototype', [head(['value', '__proto__', 'polluted']), new Uint8Array(1)]],
  ['a key that the message lacks', [head(['nowhere', 0]), new Uint8Array(1)]],
  ['bytes that nobody announced', [head(), new Uint8Array(1)]],
  ['a message within another', [head(['value']), head()]],
])('refuses %s', (_, frames) => {
  expect(() => read(frames)).toThrow(RangeError)
  expect(({} as { polluted?: unknown }).polluted).toBeUndefined()
})
