/** The help opens at the right page, in the right language, and keeps the size that the user gives it. */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { eventually, startProgram, type RunningProgram } from './start-program.ts'

let program: RunningProgram
let page: Page

/** Holds a program in the place of the system's own, which notes the addresses that it should open. */
let bin: string

beforeAll(async () => {
  bin = await mkdtemp(path.join(tmpdir(), 'orvelle-opener-'))
  await writeFile(path.join(bin, 'xdg-open'), `#!/bin/sh\nprintf %s "$1" > '${bin}/opened'\n`, { mode: 0o755 })
  program = await startProgram({ env: { PATH: `${bin}:${process.env.PATH}` } })
  page = program.page
  await page.setViewportSize({ width: 1280, height: 800 })
})

afterAll(async () => {
  await program?.close()
  await rm(bin, { recursive: true })
})

const help = (chapter = "What's new") => page.getByRole('dialog', { name: chapter })
const open = () => page.getByRole('button', { name: 'Help', exact: true }).click()
const size = async (chapter?: string) => {
  const { width, height } = (await help(chapter).boundingBox())!
  return [width, height]
}

it('shows the chosen chapter with its pictures, in the language of the program', async () => {
  await open()
  await help().getByText('This help is still growing').waitFor()
  await help().getByRole('button', { name: 'Getting started' }).click()
  const picture = help('Getting started').getByRole('img', { name: /^The start screen/ })
  await eventually('the picture', () => picture.evaluate((image: HTMLImageElement) => image.naturalWidth > 0))
  // Stands for a change of the language in another window.
  await page.evaluate(() => dispatchEvent(new StorageEvent('storage', { key: 'orvelle-locale', newValue: 'tr' })))
  await help('Başlarken').getByRole('heading', { name: 'Görüntülerinizi açın' }).waitFor()
  await page.evaluate(() => dispatchEvent(new StorageEvent('storage', { key: 'orvelle-locale', newValue: 'en' })))
  await help('Getting started').waitFor()
})

it('opens the chapter that a text links to, at its top, and keeps the keys there', async () => {
  await help('Getting started').getByRole('link', { name: 'Exporting' }).click()
  await help('Exporting').waitFor()
  expect(await help('Exporting').locator(':focus', { hasText: 'This help is still growing' }).evaluate((text) => text.scrollTop)).toBe(0)
  await help('Exporting').getByRole('button', { name: 'Getting started' }).click()
  await help('Getting started').waitFor()
  expect(page.url()).toMatch(/\/index\.html$/)
})

it('grows on both sides, fills the window, and opens again as it was', async () => {
  expect(await size('Getting started')).toEqual([896, 720])
  const { x, y, width, height } = (await help('Getting started').boundingBox())!
  await page.mouse.move(x + width, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width + 50, y + height / 2, { steps: 3 })
  // The mouse is released outside of the help, which would close it if that were a click.
  await page.mouse.up()
  expect(await size('Getting started')).toEqual([996, 720])
  await help('Getting started').getByRole('heading', { level: 2, name: 'Getting started' }).dblclick()
  expect(await size('Getting started')).toEqual([1280, 800])
  await page.keyboard.press('Escape')
  await help('Getting started').waitFor({ state: 'detached' })

  await open()
  expect(await size()).toEqual([1280, 800])
  await help().getByRole('button', { name: 'Restore size' }).click()
  expect(await size()).toEqual([996, 720])
  await page.setViewportSize({ width: 800, height: 500 })
  await eventually('a smaller one', async () => (await size()).join() === '768,468')
  await page.mouse.click(4, 4)
  await help().waitFor({ state: 'detached' })
})

it('opens a mail about a problem, and names the address for computers without a mail program', async () => {
  await page.getByRole('button', { name: 'Report', exact: true }).click()
  const dialog = page.getByRole('dialog', { name: 'Report a problem' })
  await dialog.getByText('support@orvelle.example').waitFor()
  const mail = await eventually('the mail', () => readFile(path.join(bin, 'opened'), 'utf8').catch(() => ''))
  expect(decodeURIComponent(mail)).toMatch(/^mailto:support@orvelle\.example\?subject=Orvelle[^]*What happened\?[^]*Orvelle \d/)
  await dialog.getByRole('button', { name: 'Close' }).click()
  await dialog.waitFor({ state: 'detached' })
})
