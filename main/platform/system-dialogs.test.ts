import { expect, test } from 'vitest'
import { kdialog, zenity, type DialogRequest } from './system-dialogs.ts'

const question = (...buttons: string[]): DialogRequest => ({ ask: 'message', kind: 'question', title: 'T', message: 'M', buttons })

test.each([
  [zenity, question('Reload', 'Cancel'), 0, '', 0],
  [zenity, question('Reload', 'Cancel'), 1, '', 1],
  [zenity, question('D:', 'E:', 'Cancel'), 1, 'E:', 1],
  [zenity, question('D:', 'E:', 'Cancel'), 1, '', 2],
  [kdialog, question('D:', 'E:', 'Cancel'), 1, '', 1],
  [kdialog, question('OK'), 1, '', 0],
  [kdialog, question('D:', 'E:', 'F:', 'Cancel'), 0, '2', 2],
  [kdialog, question('D:', 'E:', 'F:', 'Cancel'), 1, '', 3],
  [zenity, { ask: 'folder', title: 'T' } as const, 0, '/a b', '/a b'],
  [zenity, { ask: 'folder', title: 'T' } as const, 1, '', undefined],
])('%o understands the answer to %j: code %i, output %j', (commandFor, request, code, output, answer) => {
  expect(commandFor(request, undefined).read({ code, output })).toBe(answer)
})
