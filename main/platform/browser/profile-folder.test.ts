import { existsSync } from 'node:fs'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { writeFiles } from '../../../tests/dicom/write-files.ts'
import { prepareProfileFolder } from './profile-folder.ts'

let userData: string
beforeEach(async () => void (userData = await mkdtemp(path.join(tmpdir(), 'orvelle-profile-'))))
afterEach(() => rm(userData, { recursive: true, force: true }))

test.each([
  ['whole', '{"history":{"a":1},"b":2}', { history: { a: 1, saving_disabled: true }, b: 2 }],
  ['damaged', '{"history":', { history: { saving_disabled: true } }],
])('the history of an earlier version goes and no other begins, where the settings of the browser are %s', async (_, before, after) => {
  await writeFiles(path.join(userData, 'browser/Default'), { Preferences: before, History: 'Doe Jane — MPR' })
  const profile = path.join(await prepareProfileFolder('/usr/bin/chrome', userData), 'Default')
  expect(JSON.parse(await readFile(path.join(profile, 'Preferences'), 'utf8'))).toEqual({ ...after, policy: { url_blocklist: expect.arrayContaining(['mailto:*']) } })
  expect(existsSync(path.join(profile, 'History'))).toBe(false)
})

test('the folder into which a PDF was printed is forgotten, as it may name the patient', async () => {
  const file = path.join(await prepareProfileFolder('/usr/bin/chrome', userData), 'Default/Preferences')
  const kept = JSON.parse(await readFile(file, 'utf8')) as object
  await writeFile(file, JSON.stringify({ ...kept, savefile: { default_directory: '/scans/Doe Jane' } }))
  await prepareProfileFolder('/usr/bin/chrome', userData)
  expect(JSON.parse(await readFile(file, 'utf8'))).toEqual(kept)
})
