import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { chromium, type Page } from 'playwright-core'
import UPNG from 'upng-js'
import { LOCALES, type Locale } from '../../shared/windows/locale.ts'
import { writeFiles } from '../../tests/dicom/write-files.ts'
import { startProgram, type RunningProgram } from '../../tests/start-program.ts'
import { DIAGRAMS } from './diagrams.ts'
import { writeExam } from './exams.ts'
import type { Box, Picture } from './picture.ts'
import { CURVED_PICTURES } from './pictures/curved.ts'
import { MPR_PICTURES, README_PICTURE } from './pictures/mpr.ts'
import { UI_PICTURES } from './pictures/ui.ts'
import { VOLUME3D_PICTURES } from './pictures/volume3d.ts'
import { VOLUME_PICTURES } from './pictures/volume.ts'

const HELP = path.resolve(import.meta.dirname, '../../resources/help')
const fileOf = (name: string, language: Locale) => path.join(language === 'en' ? '' : language, 'assets', name)
const README = '../../screenshot.png'
const PICTURES: Readonly<Record<string, Picture>> = {
  ...UI_PICTURES, ...MPR_PICTURES, ...VOLUME3D_PICTURES, ...CURVED_PICTURES, ...VOLUME_PICTURES,
  [README]: README_PICTURE,
}
const SIZE = { width: 1280, height: 800 }
const COLOURS = 96
/** Long enough for a busy machine. */
const PATIENCE_MS = 90_000
const AT_ONCE = 3

/** By file. The pictures are written at the end, because they are a part of the program: each would have it built anew. */
const taken = new Map<string, Uint8Array>()

function keep(file: string, screenshot: Buffer): void {
  const image = UPNG.decode(screenshot)
  taken.set(file, new Uint8Array(UPNG.encode(UPNG.toRGBA8(image), image.width, image.height, COLOURS)))
  console.log(file)
}

/** Playwright's own screenshots cannot have more pixels than the page. This command of the browser can. */
async function screenshot(page: Page, box: Box, scale: 1 | 2): Promise<Buffer> {
  const session = await page.context().newCDPSession(page)
  const { data } = await session.send('Page.captureScreenshot', { format: 'png', clip: { ...box, scale } })
  return Buffer.from(data, 'base64')
}

/** Does what a change of the language in another window does. */
async function speak(page: Page, language: Locale): Promise<void> {
  await page.evaluate((newValue) => dispatchEvent(new StorageEvent('storage', { key: 'orvelle-locale', newValue })), language)
  await page.waitForTimeout(500)
}

async function openWindow({ browser, page }: RunningProgram, button: RegExp): Promise<Page> {
  const opened = browser.contexts()[0]!.waitForEvent('page')
  await page.getByRole('button', { name: button }).click()
  const window = await opened
  await window.setViewportSize(SIZE)
  return window
}

async function take(name: string, { exam, window, isDense, show }: Picture, exams: string): Promise<void> {
  const program = await startProgram(exam ? { path: path.join(exams, exam) } : {})
  try {
    const { page } = program
    page.context().setDefaultTimeout(PATIENCE_MS)
    await page.setViewportSize(SIZE)
    // Otherwise the program may ask the user for a rating, which would be in the picture.
    await page.evaluate(() => ['3d', 'volume_measure'].forEach((feature) => localStorage.setItem(`orvelle.featureRating.${feature}.neverAsk`, '1')))
    if (exam) {
      await page.getByRole('slider', { name: 'Slice scroller' }).waitFor()
      await page.getByRole('status', { name: 'All slices loaded' }).first().waitFor()
    }
    const shown = window ? await openWindow(program, window) : page
    const area = await show(shown)
    for (const language of name === README ? (['en'] as const) : LOCALES) {
      await speak(shown, language)
      const box = (await area?.()) ?? { x: 0, y: 0, ...shown.viewportSize()! }
      keep(fileOf(name, language), await screenshot(shown, box, isDense ? 2 : 1))
    }
  } finally {
    await program.close()
  }
}

async function draw(diagrams: readonly (readonly [name: string, svg: (language: Locale) => string])[]): Promise<void> {
  const browser = await chromium.launch({ executablePath: process.env.ORVELLE_BROWSER!, args: ['--no-sandbox'] })
  const page = await browser.newPage({ deviceScaleFactor: 2 })
  for (const [name, svg] of diagrams) {
    for (const language of LOCALES) {
      await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${svg(language)}`)
      keep(fileOf(name, language), await page.locator('svg').screenshot())
    }
  }
  await browser.close()
}

/** Answers how many pictures failed. Their old files stay as they are. */
export async function takePictures(words: readonly string[]): Promise<number> {
  const isWanted = ([name]: readonly [string, unknown]) => words.length === 0 || words.some((word) => name.includes(word))
  const wanted = Object.entries(PICTURES).filter(isWanted)
  const diagrams = Object.entries(DIAGRAMS).filter(isWanted)
  if (diagrams.length > 0) await draw(diagrams)
  const exams = await mkdtemp(path.join(tmpdir(), 'orvelle-help-'))
  let failed = 0
  try {
    for (const exam of new Set(wanted.map(([, picture]) => picture.exam))) if (exam) await writeExam(path.join(exams, exam), exam)
    const waiting = wanted.values()
    const takeWaiting = async () => {
      for (const [name, picture] of waiting) {
        try {
          await take(name, picture, exams)
        } catch (error) {
          failed += 1
          console.error(`${name}:`, error)
        }
      }
    }
    await Promise.all(Array.from({ length: AT_ONCE }, takeWaiting))
  } finally {
    await writeFiles(HELP, Object.fromEntries(taken))
    await rm(exams, { recursive: true, force: true })
  }
  return failed
}
