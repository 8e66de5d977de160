/** The notices, questions and settings that a user meets from the first start on. */
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { makeSeries } from './dicom/make-series.ts'
import { writeDicomFiles, writeFiles } from './dicom/write-files.ts'
import { PATIENCE_MS } from './patience.ts'
import { clickLast, eventually, startProgram, type RunningProgram } from './start-program.ts'

let folder: string
let userData: string
const study = () => path.join(folder, 'Zelda Quux')

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-starts-'))
  userData = path.join(folder, 'data')
  await writeDicomFiles(study(), makeSeries({ slices: 3 }, { PatientName: 'Quux^Zelda' }))
})
afterAll(() => rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }))

const notice = (page: Page) => page.getByRole('button', { name: 'I understand, continue' })

async function start(opens = true): Promise<RunningProgram> {
  const program = await startProgram({ userData, isFirstStart: true, ...(opens && { path: study() }) })
  await program.page.getByText(opens ? 'Slice 1' : 'Open folder').first().waitFor()
  return program
}

/** Closes the window as a user does with its own button, so that the page may ask first. */
async function closeWindow({ page }: RunningProgram): Promise<void> {
  page.on('dialog', () => {})
  await page.close({ runBeforeUnload: true })
}

test('asks for acceptance once, and for a rating from the third close on, until the user wants no more of it', async () => {
  const first = await start()
  await notice(first.page).waitFor()
  await first.page.keyboard.press('Escape')
  await notice(first.page).click()
  expect(await first.page.evaluate(() => localStorage.getItem('orvelle.analyticsInstallId'))).toBeNull()
  await closeWindow(first)
  await first.ended()

  const second = await start()
  await closeWindow(second)
  await second.ended()

  const rating = ({ page }: RunningProgram) => page.getByRole('dialog', { name: 'How do you like Orvelle?' })

  const third = await start()
  expect(await notice(third.page).count()).toBe(0)
  await closeWindow(third)
  await rating(third).waitFor()
  // Whoever presses the window's button twice still gets to answer.
  await closeWindow(third)
  await third.page.waitForTimeout(1000)
  await clickLast(rating(third).getByRole('button', { name: 'Not now' }))
  await third.ended()

  const fourth = await start()
  await closeWindow(fourth)
  await rating(fourth).waitFor()
  // A reloaded page no longer shows the question.
  await fourth.page.evaluate(() => location.reload())
  await fourth.page.getByText('Slice 1').first().waitFor()
  await closeWindow(fourth)
  await clickLast(rating(fourth).getByRole('button', { name: "Don't ask again" }))
  await fourth.ended()

  const fifth = await start()
  await closeWindow(fifth)
  await fifth.ended()
})

test('keeps a setting even if everything stops soon after and the browser loses all that it has stored', async () => {
  const program = await start(false)
  const { page, browser } = program
  await page.getByRole('button', { name: 'Türkçe' }).click()
  const session = await browser.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  await eventually('the setting on the disk', async () => (await readFile(path.join(userData, 'settings.json'), 'utf8')).includes('"orvelle-locale":"tr"'))
  for (const id of [...processInfo.map((info) => info.id), program.processId]) process.kill(id, 'SIGKILL')
  await program.ended()
  await rm(path.join(userData, 'browser'), { recursive: true, maxRetries: 20, retryDelay: 100 })

  const next = await startProgram({ userData, isFirstStart: true })
  await next.page.getByRole('button', { name: 'English' }).click()
  await closeWindow(next)
  await next.ended()
})

/** The files of the program's data that hold the text, apart from the browser's own. Looks again if one was just being replaced. */
const filesWith = (text: string) => vi.waitFor(async () => {
  const entries = await readdir(userData, { recursive: true, withFileTypes: true })
  const files = entries.filter((entry) => entry.isFile()).map(({ parentPath, name }) => path.join(parentPath, name))
  const own = files.filter((file) => !file.startsWith(path.join(userData, 'browser')))
  const contents = await Promise.all(own.map((file) => readFile(file, 'latin1')))
  return own.filter((_, index) => contents[index]!.includes(text))
}, PATIENCE_MS)

test('clears everything that it keeps of patients, and nothing of the user’s own', async () => {
  const exported = path.join(folder, 'exported.png')
  await writeFile(exported, 'mine')
  // An earlier version has left this open to others, beside something of the user's own.
  await writeFiles(userData, { 'last-open-dialog.json': '{}', 'volume-measurements/1.json': '{}', 'notes.txt': 'mine' })
  const program = await start()
  const { page } = program
  const stored = async () => [...(await filesWith('Zelda')), ...(await page.evaluate(() => Object.values(localStorage).filter((text) => text.includes('Zelda'))))]
  expect(await stored()).not.toEqual([])
  const kept = await vi.waitFor(async () =>
    Promise.all((await readdir(userData)).map(async (name) => ({ name, isOpenToOthers: ((await stat(path.join(userData, name))).mode & 0o077) > 0 }))), PATIENCE_MS)
  expect(kept.filter(({ isOpenToOthers }) => isOpenToOthers && process.platform !== 'win32').map(({ name }) => name)).toEqual(['notes.txt'])

  await page.evaluate(() => localStorage.setItem('orvelle.analyticsInstallId', 'an earlier one'))
  // The second press of whoever presses everything twice lands beside the dialog, which stays open.
  await page.getByRole('button', { name: 'About', exact: true }).dblclick()
  const about = await page.getByRole('dialog').innerText()
  expect([about.includes('DICOM'), about.includes('Windows')], 'the system named').toEqual([true, process.platform === 'win32'])
  await page.getByRole('button', { name: 'Clear local patient data…' }).click()
  await page.getByRole('button', { name: 'Clear data' }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Open folder' }).waitFor()
  expect(await stored()).toEqual([])
  expect(await page.evaluate(() => localStorage.getItem('orvelle.analyticsInstallId'))).toBeNull()
  expect(await readFile(exported, 'utf8')).toBe('mine')
  expect(await readdir(study())).toHaveLength(3)
  await program.close()
})
