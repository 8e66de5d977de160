/** How the user chooses a folder on a system without dialogs, also while a hostile page tries to choose for him. */
import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { CDPSession, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { eventually, startProgram, type RunningProgram } from './start-program.ts'

let home: string
let program: RunningProgram
let page: Page
let session: CDPSession

beforeAll(async () => {
  home = await realpath(await mkdtemp(path.join(tmpdir(), 'orvelle-home-')))
  for (const folder of ['bin', 'studies/CT 1', '.hidden']) await mkdir(path.join(home, folder), { recursive: true })
  // These stand for dialog programs that cannot run.
  for (const tool of ['zenity', 'kdialog']) await writeFile(path.join(home, 'bin', tool), '#!/bin/sh\nkill -9 $$\n', { mode: 0o755 })
  program = await startProgram({ env: { HOME: home, PATH: `${path.join(home, 'bin')}:${process.env.PATH}`, ORVELLE_TEST_ANSWERS: '' } })
  page = program.page
  session = await page.context().newCDPSession(page)
})
afterAll(async () => {
  await program?.close()
  await rm(home, { recursive: true, force: true })
})

/** Playwright finds elements as the page's scripts do, which must not reach the question. The accessibility tree has them all. */
async function findNode(role: string, name: string) {
  const { nodes } = await session.send('Accessibility.getFullAXTree')
  return nodes.find((node) => node.role?.value === role && String(node.name?.value).includes(name))
}
const find = async (role: string, name: string) => (await findNode(role, name))?.backendDOMNodeId
async function click(role: string, name: string): Promise<void> {
  const backendNodeId = await eventually(`${role} ${name}`, () => find(role, name))
  const { model } = await session.send('DOM.getBoxModel', { backendNodeId })
  const [left = 0, top = 0, , , right = 0, bottom = 0] = model.border
  await page.mouse.click((left + right) / 2, (top + bottom) / 2)
}
/** Presses until the question takes it. On a busy machine that comes into sight late, and a press counts only a second after that. */
async function answer(press: () => Promise<void>): Promise<void> {
  // Until the browser has first told what is in sight, a press would wait, and count while the next one is made.
  await page.evaluate(() => new Promise<void>((resolve) => {
    new IntersectionObserver(() => resolve(), { trackVisibility: true, delay: 100 } as IntersectionObserverInit).observe(document.documentElement)
  }))
  const asked = await find('textbox', 'Path')
  await eventually('an answer', async () => ((await find('textbox', 'Path')) === asked ? void (await press()) : true))
}
const ask = () => page.evaluate(() => void (document.title = '…', vexa.openFolder().then((answer) => (document.title = JSON.stringify(answer)))))
const answered = () => eventually('the answer', async () => ((await page.title()) === '…' ? undefined : (JSON.parse(await page.title()) as unknown)))

it('grants nothing that the user has not chosen, whatever the page looks like', async () => {
  const style = await page.addStyleTag({
    content: `* { --text: transparent; --raised: transparent; --accent: transparent; color: transparent !important; opacity: 0 !important; visibility: hidden !important;
      font-size: 0 !important } div { display: none !important }`,
  })
  await ask()
  const field = await eventually('the question', () => find('textbox', 'Path of the folder'))
  await page.keyboard.press('Enter')
  await page.waitForTimeout(300)
  expect(await page.title()).toBe('…')

  for (const domain of ['DOM.enable', 'CSS.enable', 'DOM.getDocument'] as const) await session.send(domain)
  const backendNodeIds = [field, (await find('dialog', ''))!]
  const { nodeIds } = await session.send('DOM.pushNodesByBackendIdsToFrontend', { backendNodeIds })
  for (const nodeId of nodeIds) {
    const { computedStyle } = await session.send('CSS.getComputedStyleForNode', { nodeId })
    const style = Object.fromEntries(computedStyle.map(({ name, value }) => [name, value]))
    expect(style).toMatchObject({ visibility: 'visible', opacity: '1', 'font-size': '13px' })
    expect([style.color, style['background-color']]).not.toContain('rgba(0, 0, 0, 0)')
  }
  await page.keyboard.press('Escape')
  expect(await answered()).toEqual({ canceled: true })
  await style.evaluate((element) => (element as Element).remove())
})

it('is not answered unseen', async () => {
  await ask()
  await eventually('the question', () => find('textbox', 'Path'))
  await page.evaluate(() => {
    const cover = Object.assign(document.createElement('div'), { popover: 'manual', id: 'cover' })
    cover.style.cssText = 'width: 100vw; height: 100vh; background: white; pointer-events: none'
    document.body.append(cover)
    cover.showPopover()
    // The page gets the click first, and takes its cover away just in time.
    addEventListener('pointerdown', () => cover.remove())
  })
  await page.waitForTimeout(300)
  await page.keyboard.type(home)
  await click('button', 'Select Folder')
  await page.waitForTimeout(300)
  expect(await page.title()).toBe('…')
  await page.keyboard.press('Escape')
  expect(await answered()).toEqual({ canceled: true })
})

it('takes no text that the page has written', async () => {
  await ask()
  await eventually('the question', () => find('textbox', 'Path'))
  // The command writes into the field that has the focus, which is that of the question.
  await page.evaluate((folder) => document.execCommand('insertText', false, folder), home)
  await page.keyboard.press('Enter')
  await page.waitForTimeout(300)
  expect(await page.title()).toBe('…')
  await page.keyboard.press('Escape')
  expect(await answered()).toEqual({ canceled: true })
})

it('is answered by Escape before anything behind it closes', async () => {
  await page.getByRole('button', { name: 'About' }).click()
  await ask()
  await eventually('the question', () => find('textbox', 'Path'))
  await page.keyboard.press('Escape')
  expect(await answered()).toEqual({ canceled: true })
  await page.getByRole('dialog').press('Escape')
})

it('lets the user go through his folders, or write the path', async () => {
  await ask()
  await click('button', 'studies')
  await click('button', 'CT 1')
  // Each folder is shown by a new question. Until that appears, a click would still answer the old one.
  await eventually('the folder', async () => (await findNode('textbox', 'Path'))?.value?.value === path.join(home, 'studies/CT 1'))
  await answer(() => click('button', 'Select Folder'))
  expect(await answered()).toEqual({ canceled: false, folderPath: path.join(home, 'studies/CT 1') })

  await ask()
  await eventually('the question', () => find('textbox', 'Path'))
  await page.keyboard.type('/nowhere')
  await answer(() => page.keyboard.press('Enter'))
  await eventually('the reason', () => find('StaticText', 'no such folder'))
  await page.keyboard.press('Control+A')
  await page.keyboard.type(path.join(home, 'studies'))
  // A press beside the field leaves the keys there.
  await click('heading', '')
  await answer(() => page.keyboard.press('Enter'))
  expect(await answered()).toEqual({ canceled: false, folderPath: path.join(home, 'studies') })
})

it('goes when the export that has asked is cancelled', async () => {
  const id = crypto.randomUUID()
  await page.evaluate((id) => {
    document.title = '…'
    void vexa.saveExportFile(new Uint8Array(1), 'image.png', [], id).then((reply) => (document.title = JSON.stringify(reply)))
  }, id)
  await eventually('the question', () => find('button', 'Save'))
  await page.evaluate((id) => vexa.cancelExportSession(id), id)
  expect(await answered()).toEqual({ ok: false, canceled: true })
  await eventually('its end', async () => !(await find('button', 'Save')))
})
