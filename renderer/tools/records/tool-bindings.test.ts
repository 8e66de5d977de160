import { expect, it } from 'vitest'
import { bindingsFor } from './tool-bindings.ts'

it.each([
  ['scroll', { StackScroll: ['left', 'wheel'], Zoom: ['right', 'two fingers'], Pan: ['middle'] }],
  ['windowLevel', { WindowLevel: ['left'], Zoom: ['right', 'two fingers'], Pan: ['middle'], StackScroll: ['wheel'] }],
  ['pan', { Pan: ['left', 'middle'], Zoom: ['right', 'two fingers'], StackScroll: ['wheel'] }],
  ['zoom', { Zoom: ['left', 'wheel', 'two fingers'], WindowLevel: ['right'], Pan: ['middle'] }],
  ['length', { Length: ['left'], WindowLevel: ['right'], Pan: ['middle'], StackScroll: ['wheel'], Zoom: ['two fingers'] }],
] as const)('with %s chosen, every button has its tool', (tool, bindings) => {
  expect(Object.fromEntries(bindingsFor(tool))).toEqual(bindings)
})
