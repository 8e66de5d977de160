import { expect, test } from 'vitest'
import { decodeMessage, encodeMessage, joinPieces, type ToPage } from './wire.ts'

function cross(value: unknown): unknown {
  const frame = encodeMessage({ kind: 'reply', id: 1, value } as ToPage)
  return decodeMessage(typeof frame === 'string' ? frame : joinPieces(frame))
}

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
  expect(() => cross({ samples: new Float32Array(2) })).toThrow(TypeError)
})

test.each([
  { place: ['value', '__proto__', 'polluted'], length: 1 },
  { place: ['nowhere', 0], length: 1 },
  { place: ['value'], length: 99 },
])('a forged frame is refused: %j', (part) => {
  const head = new TextEncoder().encode(JSON.stringify({ message: { value: {} }, parts: [part] }))
  const frame = joinPieces([new Uint8Array([0, 0, 0, head.length]), head, new Uint8Array(1)])
  expect(() => decodeMessage(frame)).toThrow(RangeError)
  expect(({} as { polluted?: unknown }).polluted).toBeUndefined()
})
