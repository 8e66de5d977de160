/** What the machine and damaged files do to the picture, in the running program. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, it } from 'vitest'
import { makeDicom } from './dicom/make-dicom.ts'
import { makeSeries } from './dicom/make-series.ts'
import { writeFiles } from './dicom/write-files.ts'
import { eventually, startProgram, type RunningProgram } from './start-program.ts'

const SLICES = 12
const DAMAGED = 4

let folder: string
let program: RunningProgram
let page: Page

const sliceOnBar = async () => Number(await page.getByRole('slider', { name: 'Slice scroller' }).getAttribute('aria-valuenow'))

/** The grey in the middle of the cell; nothing while there is no picture. */
const greyOnScreen = () =>
  page.evaluate(() => {
    const canvas = document.querySelector<HTMLCanvasElement>('.ov-stack-viewport canvas')
    return canvas?.getContext('2d')?.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data[0]
  })

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-imaging-'))
  const files = makeSeries({ slices: SLICES }, { WindowCenter: 100, WindowWidth: 200 }).map((attributes, index) => {
    const whole = makeDicom(attributes, { transferSyntax: index === 0 ? 'deflated' : 'explicit', pixel: () => 20 + index * 10 })
    return [`IM${index + 1}`, index === DAMAGED ? whole.subarray(0, -40) : whole]
  })
  await writeFiles(folder, Object.fromEntries(files))
  program = await startProgram({ path: folder })
  page = program.page
  await page.getByRole('slider', { name: 'Slice scroller' }).waitFor()
}, 90_000)

afterAll(async () => {
  await program?.close()
  await rm(folder, { recursive: true, force: true })
})

const greyOfSlice = (slice: number) => ((20 + (slice - 1) * 10) / 200) * 255
const shows = (slice: number) =>
  eventually(`slice ${slice}`, async () => Math.abs(((await greyOnScreen()) ?? 0) - greyOfSlice(slice)) < 3 && (await sliceOnBar()) === slice)

it('begins with the first slice, a deflated file that is found late, and passes over a damaged one, which it counts', async () => {
  await shows(1)
  await page.getByText(`1 of ${SLICES} images in this series failed to load and are not shown.`).waitFor()
})

it('draws again on the same slice after the graphics process has crashed, also for the third time', async () => {
  await page.locator('.ov-stack-viewport').click()
  await page.keyboard.press('End')
  await shows(SLICES)

  const browser = await program.browser.newBrowserCDPSession()
  const recoveries = () => program.output().split('building the rendering engine anew').length - 1
  for (const crash of [1, 2, 3]) {
    // The command never answers: who would carry it out is gone.
    void browser.send('Browser.crashGpuProcess').catch(() => {})
    await eventually('the recovery', () => recoveries() === crash)
    await shows(SLICES + 1 - crash)
    await page.keyboard.press('ArrowUp')
    await shows(SLICES - crash)
  }
})
