/** The drawings that explain how a lesion is measured, in a real page. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { build } from 'vite'
import { startPlainBrowser } from './plain-browser.ts'

let folder: string
let browser: Awaited<ReturnType<typeof startPlainBrowser>>
let page: Page

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-how-to-'))
  const root = path.join(import.meta.dirname, 'how-to-page')
  await build({ root, configFile: path.join(root, '../../vite.config.ts'), logLevel: 'error', build: { outDir: folder } })
  browser = await startPlainBrowser({ pagesFolder: folder })
  page = browser.page
  await page.getByRole('button', { name: 'Open how-to for A · Longest diameter' }).waitFor({ state: 'attached' })
})

afterAll(async () => {
  await browser?.close()
  await rm(folder, { recursive: true, force: true })
})

/** How far the animation of each drawing has come, from 0 to 1000. */
const timesIn = (selector: string) =>
  page.evaluate((selector) => [...document.querySelectorAll(`${selector} svg[viewBox="0 0 200 200"]`)].map((svg) => Number(svg.getAnimations({ subtree: true })[0]?.currentTime)), selector)

it('moves every drawing while it is seen, and none that is not', async () => {
  const before = await timesIn('#all')
  expect(before).toHaveLength(13)
  await expect.poll(async () => (await timesIn('#all')).every((time, index) => time !== before[index])).toBe(true)
  await page.getByRole('button', { name: 'How to do this' }).scrollIntoViewIfNeeded()
  await expect.poll(async () => {
    const first = await timesIn('#all')
    await page.waitForTimeout(300)
    return String(await timesIn('#all')) === String(first)
  }).toBe(true)
})

it('shows the finished picture to whoever wants less motion, until that changes', async () => {
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await page.getByRole('button', { name: 'How to do this' }).click()
  await page.getByRole('dialog', { name: 'How to: 2 · Signal range' }).waitFor()
  await page.waitForTimeout(300)
  expect(await timesIn('dialog')).toEqual([1000])
  await page.emulateMedia({ reducedMotion: 'no-preference' })
  await expect.poll(() => timesIn('dialog')).not.toEqual([1000])
  await page.keyboard.press('Escape')
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
})
