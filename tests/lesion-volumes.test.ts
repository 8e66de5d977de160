/** The volume of a lesion is that of its stored outlines, wherever the program tells it and whatever has happened to the lesion. */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { lockAlone } from '../main/core/process-lock.ts'
import { makeDicom } from './dicom/make-dicom.ts'
import { makeSeries } from './dicom/make-series.ts'
import { writeFiles } from './dicom/write-files.ts'
import { tapKey } from './open-series.ts'
import { eventually, startProgram, type RunningProgram } from './start-program.ts'
import { storedVolume } from './stores/stored-volume.ts'

const [SIDE, SLICES, SPACING_MM] = [96, 20, 2.5]

let folder: string
let userData: string
let program: RunningProgram
let page: Page

async function start(): Promise<void> {
  program = await startProgram({ path: folder, userData })
  page = program.page
  await page.setViewportSize({ width: 1600, height: 1000 })
  // What the program puts into the clipboard cannot be read back.
  await page.evaluate(() => {
    const write = navigator.clipboard.writeText.bind(navigator.clipboard)
    navigator.clipboard.writeText = (text) => {
      document.body.dataset.copied = text
      return write(text)
    }
  })
}

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'lesion-volumes-'))
  userData = await mkdtemp(path.join(tmpdir(), 'lesion-volumes-user-'))
  const series = makeSeries({ slices: SLICES, spacing: SPACING_MM }, { SeriesDescription: 'Thorax', Rows: SIDE, Columns: SIDE, PixelSpacing: [1, 1], WindowCenter: 50, WindowWidth: 100 })
  await writeFiles(folder, Object.fromEntries(series.map((image, index) => [`IM${index}`, makeDicom(image, { pixel: () => 50 })])))
  await start()
  await page.getByRole('button', { name: 'Volume Measurement' }).click()
})

afterAll(async () => {
  await program?.close()
  await Promise.all([folder, userData].map((each) => each && rm(each, { recursive: true, force: true })))
})

type Pixel = readonly [column: number, row: number]

const panel = () => page.getByRole('dialog', { name: 'Volume Measurement', exact: true })
const press = (name: string | RegExp) => panel().getByRole('button', { name }).first().click()
const tool = (name: string) => panel().getByRole('radio', { name }).click()
const undo = () => page.keyboard.press('Control+z')
const placeOf = (pixel: Pixel) =>
  page.locator('[data-qa="lesions"] > g').first().evaluate((drawn: SVGGElement, [x, y]) => {
    const { x: left, y: top } = new DOMPoint(x, y).matrixTransform(drawn.getScreenCTM()!)
    return [left, top] as const
  }, pixel)

async function goTo(slice: number): Promise<void> {
  // Until the first image is there, a cell takes no keys.
  await page.getByRole('slider', { name: 'Slice scroller' }).first().waitFor({ state: 'attached' })
  await page.locator('.ov-stack-viewport').first().focus()
  await page.keyboard.press('Home')
  await tapKey(page, 'ArrowDown', slice - 1)
  await page.getByText(`${slice} / ${SLICES}`).first().waitFor({ state: 'attached' })
}

/** Draws a circle on a slice with the pen. */
async function outline(slice: number, [x, y]: Pixel, radius: number): Promise<void> {
  await goTo(slice)
  const points = Array.from({ length: 25 }, (_, step): Pixel => [x - radius * Math.cos((step * Math.PI) / 12), y - radius * Math.sin((step * Math.PI) / 12)])
  const [begin, ...rest] = await Promise.all(points.map(placeOf))
  await page.mouse.move(...begin!)
  await page.mouse.down()
  for (const place of rest) await page.mouse.move(...place)
  await page.mouse.up()
}

async function save(): Promise<void> {
  await press(/^Save (result|changes)$/)
  await panel().getByRole('button', { name: /Save (result|changes)/ }).waitFor({ state: 'detached' })
}

async function recordsIn(store: string): Promise<readonly VolumeResultRecord[]> {
  const files = await readdir(path.join(userData, store)).catch(() => [])
  // The copy of a lesion that has just been saved may go meanwhile.
  const read = (name: string) => readFile(path.join(userData, store, name), 'utf8').catch(() => '{"results":[]}')
  const texts = await Promise.all(files.filter((name) => name.endsWith('.json')).map(read))
  return texts.flatMap((text) => (JSON.parse(text) as { results: VolumeResultRecord[] }).results)
}

const STACK = { uids: Array.from({ length: SLICES }, (_, index) => `1.2.826.0.1.3680043.10.1.1.1.${index + 1}`), side: SIDE, pixelMm: 1, spacingMm: SPACING_MM }

/** The lesions in the list of the panel. A lesion that is not saved has a safety copy, which takes up to a second. */
const listed = () => panel().getByRole('radio').filter({ has: page.locator('strong') }).evaluateAll((rows) => rows.map((row) => ({
  name: row.querySelector('strong')!.textContent,
  color: row.querySelector('i')!.style.background,
  volume: row.querySelector('output')!.textContent,
})))

const first = async () => (await listed())[0]!

/** Compares the list with the stored outlines. `off` is the colour of the lesion in which gaps do not count. */
async function expectTrueVolumes(what: string, off?: string): Promise<void> {
  let found = ''
  await eventually(what, async () => {
    const stored = [...(await recordsIn('unsaved-lesions')), ...(await recordsIn('volume-measurements'))]
    const pairs = (await listed()).map(({ name, color, volume }) => {
      const record = stored.find((each) => each.color === color)
      return [name, volume, record ? `${storedVolume(record, STACK, color !== off).toFixed(2)} cm³` : '—']
    })
    found = JSON.stringify(pairs)
    return pairs.length > 0 && pairs.every(([, shown, computed]) => shown === computed)
  }).catch((error: unknown) => {
    throw new Error(`shown and computed: ${found}`, { cause: error })
  })
}

/** The volumes that the program copies and writes into a table, by the names of the lesions. */
async function exported(): Promise<readonly Readonly<Record<string, string>>[]> {
  const table = path.join(userData, 'table.csv')
  await panel().locator('[data-qa="saved-result"]').getByRole('button', { name: /^(Copy|All)/ }).first().click()
  await panel().getByText('Copied to clipboard').waitFor()
  await program.answerDialog(path.join(userData, 'missing', 'table.csv'))
  await panel().locator('[data-qa="saved-result"]').getByRole('button', { name: /^CSV/ }).click()
  await panel().getByText('Could not save CSV. The folder or its drive is no longer there.').waitFor()
  await program.answerDialog(table)
  await panel().locator('[data-qa="saved-result"]').getByRole('button', { name: /^CSV/ }).click()
  await panel().getByText('CSV saved').waitFor()
  const copied = (await page.locator('body').getAttribute('data-copied'))!.split('\n\n').map((text) => text.split('\n'))
  const rows = (await readFile(table, 'utf8')).trimEnd().split('\r\n').slice(1).map((line) => line.split(','))
  return [
    Object.fromEntries(copied.map(([name, volume]) => [name, volume!.replace(/ \(.*/, '')])),
    Object.fromEntries(rows.map(([name, volume]) => [name, `${Number(volume).toFixed(2)} cm³`])),
  ]
}

it('through drawing, accepting, undo, saving and changing again', async () => {
  await panel().getByRole('button', { name: 'Start' }).nth(1).click()
  await tool('Pen')
  await outline(6, [40, 48], 10)
  await outline(10, [44, 48], 14)
  await expectTrueVolumes('two outlines with a gap')
  const { volume } = await first()
  await goTo(8)
  const estimate = page.locator('[data-takes="ghost"]')
  const { x, y, height } = await eventually('the estimate', async () => (await estimate.boundingBox()) ?? undefined)
  await page.mouse.click(x - 2, y + height / 2)
  await tool('Edge snap')
  await panel().getByText('Manual: 2 slices').waitFor()
  await page.mouse.click(x + 4, y + height / 2)
  await panel().getByText('Manual: 3 slices').waitFor()
  expect((await first()).volume).toBe(volume)
  await undo()
  await expectTrueVolumes('an estimate given back')
  await press(/^Accept all/)
  await panel().getByText('Automatic: 0 slices').waitFor()
  expect((await first()).volume).toBe(volume)
  await save()
  await expectTrueVolumes('a saved lesion')
  await tool('Pen')
  await outline(11, [44, 48], 9)
  await expectTrueVolumes('a saved lesion that has changed')
  const { name, volume: changed } = await first()
  expect(changed).not.toBe(volume)
  expect(await exported()).toEqual([{ [name]: changed }, { [name]: changed }])
})

it('copies its image, and says that this lacks an arrow', async () => {
  await goTo(10)
  const strip = page.getByRole('toolbar', { name: 'Viewport tools' })
  await strip.getByRole('button', { name: 'Note', exact: true }).click()
  await strip.getByRole('button', { name: /^Arrow \(/ }).click()
  const [from, to] = await Promise.all([placeOf([70, 80]), placeOf([60, 60])])
  await page.mouse.move(...from)
  await page.mouse.down()
  await page.mouse.move(...to, { steps: 3 })
  await page.mouse.up()
  await page.getByRole('textbox', { name: 'Arrow (optional text)' }).press('Enter')
  await panel().getByRole('button', { name: 'PNG' }).click()
  await panel().getByText('Image copied. Arrows and words are left out of it.').waitFor()
  await undo()
})

/** The colour of the first lesion. After a restart the second one may have its number. */
const FIRST = 'rgb(220, 38, 38)'

it('with each lesion counting as it was measured, beside others and after the program was killed', async () => {
  await goTo(8)
  await press('Clear slice')
  await panel().getByRole('switch').click()
  await expectTrueVolumes('a gap that does not count', FIRST)
  await save()
  await press('New measurement')
  await panel().getByRole('switch').click()
  await tool('Pen')
  await outline(14, [25, 48], 8)
  await outline(18, [60, 48], 8)
  await outline(17, [60, 48], 8)
  await outline(12, [25, 48], 8)
  await expectTrueVolumes('outlines that do not all overlap', FIRST)
  const before = (await listed()).map(({ volume }) => volume)
  process.kill(program.processId, 'SIGKILL')
  await program.ended()
  await start()
  await page.getByText(/^Volume measurements that you had not saved/).waitFor()
  await page.getByRole('button', { name: 'OK' }).click()
  await page.getByRole('button', { name: /^Saved/ }).click()
  await page.getByRole('dialog', { name: 'Saved lesions' }).getByRole('button', { name: 'Edit' }).click()
  await expectTrueVolumes('both lesions after a kill', FIRST)
  expect((await listed()).map(({ volume }) => volume).toSorted()).toEqual(before.toSorted())
})

it('with the outlines of one lesion together, though the name of the one before is written late', async () => {
  await press('New measurement')
  await tool('Pen')
  await outline(4, [40, 48], 10)
  await press('New measurement')
  await tool('Pen')
  await outline(2, [40, 48], 10)
  await save()
  await panel().getByRole('textbox', { name: 'Name' }).fill('Cyst')
  // The host gives up after 10 s.
  const release = (await lockAlone(path.join(userData, 'volume-measurements')))!
  await page.keyboard.press('Enter')
  await panel().getByRole('radiogroup', { name: 'Lesions' }).getByRole('radio').nth(-2).click()
  await release()
  await eventually('the name', async () => (await recordsIn('volume-measurements')).some(({ name }) => name === 'Cyst'))
  await outline(5, [40, 48], 10)
  await panel().getByText('Manual: 2 slices').waitFor()
})
