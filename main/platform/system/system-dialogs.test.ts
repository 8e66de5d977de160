import { access, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { runInNewContext } from 'node:vm'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { kdialog, NoDialogTool, osascript, powershell, showSystemDialog, zenity, type DialogRequest } from './system-dialogs.ts'

const question = (...buttons: string[]): DialogRequest & { ask: 'message' } => ({ ask: 'message', kind: 'question', title: 'T', message: 'M', buttons })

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
  [powershell, { ask: 'folder', title: 'T' } as const, 0, 'D:\\Ş b', 'D:\\Ş b'],
  [powershell, { ask: 'folder', title: 'T' } as const, 0, '', undefined],
  [powershell, question('Reload', 'Cancel'), 0, '', 1],
])('%o understands the answer to %j: code %i, output %j', (commandFor, request, code, output, answer) => {
  expect(commandFor(request, undefined).read({ code, output })).toBe(answer)
})

test('a script that the system does not let run is no answer of the user', () => {
  expect(() => powershell({ ask: 'folder', title: 'T' }, undefined).read({ code: 1, output: '' })).toThrow(NoDialogTool)
})

describe.runIf(process.platform === 'linux')('with a zenity of our own', () => {
  let folder: string
  beforeEach(async () => {
    folder = await mkdtemp(path.join(tmpdir(), 'orvelle-zenity-'))
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
    return async () => {
      vi.unstubAllEnvs()
      await rm(folder, { recursive: true })
    }
  })
  const install = (name: string, script: string) => writeFile(path.join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })

  test('asks in Turkish also where the system speaks no language', async () => {
    await install('zenity', '[ "$LC_ALL" = C.UTF-8 ] || exit 255\necho /chosen')
    vi.stubEnv('LC_ALL', 'C')
    expect(await showSystemDialog({ ask: 'folder', title: 'Klasör aç' })).toBe('/chosen')
  })

  test('where no tool can be started, the page shows the dialog', async () => {
    // With such a text Node throws at once, as it does on Windows where a policy forbids the tool.
    await expect(showSystemDialog({ ask: 'folder', title: '\0' })).rejects.toThrow(NoDialogTool)
  })

  test('a dialog that the program closes is cancelled, and no other tool shows it again', async () => {
    const shown = path.join(folder, 'shown')
    await install('zenity', `echo > '${shown}'\nexec sleep 60`)
    await install('kdialog', 'echo /chosen')
    for (const request of [{ ask: 'save', title: 'T' }, question('Reload', 'Cancel')] as const) {
      const ending = new AbortController()
      const answer = showSystemDialog(request, ending.signal)
      await vi.waitFor(() => access(shown), 10_000)
      ending.abort()
      expect(await answer).toBe(request.ask === 'save' ? undefined : 1)
      await rm(shown)
    }
  })
})

/** Runs the script for macOS against the few calls of the system that it makes, answered by `user`. */
function onMac(request: DialogRequest, user: (options: Record<string, unknown>) => unknown): unknown {
  const { args, read } = osascript(request, undefined)
  const application = { activate() {}, displayDialog: (_text: string, options: never) => user(options), chooseFolder: user, chooseFileName: user }
  const system = { Application: { currentApplication: () => application }, Path: String, request: args[4] }
  return read({ code: 0, output: runInNewContext(`${args[3]};run([request])`, system) })
}

test('the script for macOS tells the pressed button and the chosen path', () => {
  const cancel = () => {
    throw Object.assign(new Error('User canceled.'), { errorNumber: -128 })
  }
  expect(onMac(question('Reload', 'Cancel'), ({ defaultButton }) => ({ buttonReturned: defaultButton }))).toBe(0)
  expect(onMac({ ...question('End', 'Wait'), comesUnasked: true }, ({ defaultButton }) => ({ buttonReturned: defaultButton }))).toBe(1)
  expect(onMac(question('Reload', 'Cancel'), cancel)).toBe(1)
  expect(onMac({ ask: 'folder', title: 'T' }, () => '/Volumes/a b')).toBe('/Volumes/a b')
  expect(onMac({ ask: 'folder', title: 'T' }, cancel)).toBeUndefined()
  const save = { ask: 'save', title: 'T', defaultPath: '/Users/a/x.png' } as const
  expect(onMac(save, ({ defaultLocation, defaultName }) => `${defaultLocation}|${defaultName}`)).toBe('/Users/a|x.png')
  expect(onMac({ ...save, defaultPath: 'x.png' }, (options) => Object.keys(options).join())).toBe('withPrompt,defaultName')
})
