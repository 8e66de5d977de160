import { expect, test } from 'vitest'
import { keysForSystem } from './own-keys.ts'

test.each([
  ['Redo (Ctrl+Y or Ctrl+Shift+Z)', 'Redo (Cmd+Y or Cmd+Shift+Z)'],
  ["Silmek için Ctrl'yi basılı tutun.", "Silmek için Cmd'yi basılı tutun."],
  ['Ctrl++', 'Cmd++'],
])('on a Mac "%s" reads "%s", and nowhere else', (text, onMac) => {
  expect([keysForSystem(text, true), keysForSystem(text, false)]).toEqual([onMac, text])
})
