import { expect, test } from 'vitest'
import { KEYS, keysOf } from './keys.ts'
import { matchKeys, pressNames } from './match-key.ts'

const press = (key: string, code: string, held: readonly ('ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey')[] = []) => ({
  key, code, ctrlKey: false, metaKey: false, altKey: false, shiftKey: false, ...Object.fromEntries(held.map((name) => [name, true])),
})

test.each([
  ['a letter', press('p', 'KeyP'), 'probe'],
  ['a letter with Caps Lock on', press('P', 'KeyP'), 'probe'],
  ['a letter on a keyboard that has it elsewhere', press('p', 'KeyR'), 'probe'],
  ['a letter where Cyrillic is typed', press('з', 'KeyP'), 'probe'],
  ['a letter with Shift', press('P', 'KeyP', ['shiftKey']), undefined],
  ['a letter with Command', press('p', 'KeyP', ['metaKey']), undefined],
  ['the space bar', press(' ', 'Space'), 'cine'],
  ['the space bar with Shift', press(' ', 'Space', ['shiftKey']), 'cine'],
  ['a question mark', press('?', 'Minus', ['shiftKey']), 'help'],
  ['a bracket on a German Mac', press('[', 'Digit5', ['altKey']), 'smallerBrush'],
  ['its usual place', press(':', 'Slash', ['shiftKey']), 'help'],
  ['Alt and an arrow', press('ArrowLeft', 'ArrowLeft', ['altKey']), 'phase'],
  ['with more held than that', press('ArrowLeft', 'ArrowLeft', ['altKey', 'shiftKey']), undefined],
  ['an arrow of the number pad', press('ArrowUp', 'Numpad8'), 'takeOver'],
])('%s', (_, event, name) => {
  expect(matchKeys('cell', pressNames(event))[0]?.name).toBe(name)
})

test('a document turns its pages with Shift held, too, but undo stays undo', () => {
  const names = (scope: 'document' | 'window', ...event: Parameters<typeof press>) => matchKeys(scope, pressNames(press(...event))).map(({ name }) => name)
  expect(names('document', 'PageDown', 'PageDown', ['shiftKey'])).toEqual(['nextPage'])
  expect(names('window', 'Z', 'KeyZ', ['ctrlKey', 'shiftKey'])).toEqual(['redo'])
})

test('no press means two things', () => {
  for (const scope of Object.keys(KEYS) as (keyof typeof KEYS)[]) {
    const presses = keysOf(scope).flatMap(([, key]) => (key.passes ? [] : key.presses))
    expect(presses).toHaveLength(new Set(presses).size)
  }
})
