import { expect, it } from 'vitest'
import { bindingsFor } from './tool-bindings.ts'

it.each([
  ['StackScroll', { StackScroll: ['left', 'wheel'], Zoom: ['right'], Pan: ['middle'] }],
  ['WindowLevel', { WindowLevel: ['left'], Zoom: ['right'], Pan: ['middle'], StackScroll: ['wheel'] }],
  ['Pan', { Pan: ['left'], Zoom: ['right'], StackScroll: ['wheel'] }],
  ['Zoom', { Zoom: ['left', 'wheel'], WindowLevel: ['right'], Pan: ['middle'] }],
  ['Length', { Length: ['left'], WindowLevel: ['right'], Pan: ['middle'], StackScroll: ['wheel'] }],
  ['SliceOutlineBrush', {
    SliceOutlineBrush: ['left', 'left+ctrl', 'left+meta'], WindowLevel: ['right'], Pan: ['middle'], StackScroll: ['wheel'],
  }],
])('with %s chosen, every button has its tool', (tool, bindings) => {
  expect(Object.fromEntries(bindingsFor(tool))).toEqual(bindings)
})
