import { expect, it } from 'vitest'
import { bindingsFor } from './tool-bindings.ts'

it.each([
  ['scroll', { StackScroll: ['left', 'wheel'], Zoom: ['right'], Pan: ['middle'] }],
  ['windowLevel', { WindowLevel: ['left'], Zoom: ['right'], Pan: ['middle'], StackScroll: ['wheel'] }],
  ['pan', { Pan: ['left', 'middle'], Zoom: ['right'], StackScroll: ['wheel'] }],
  ['zoom', { Zoom: ['left', 'wheel'], WindowLevel: ['right'], Pan: ['middle'] }],
  ['length', { Length: ['left'], WindowLevel: ['right'], Pan: ['middle'], StackScroll: ['wheel'] }],
] as const)('with %s chosen, every button has its tool', (tool, bindings) => {
  expect(Object.fromEntries(bindingsFor(tool))).toEqual(bindings)
})
