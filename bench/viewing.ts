/** Opens a series in the program, or with the bare toolkit in the same browser, and takes the same measurements in both pages. */
import path from 'node:path'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { startProgram, type RunningProgram } from '../tests/start-program.ts'
import type { BareToolkit } from './bare-toolkit/page.ts'
import { startPlainBrowser } from '../tests/plain-browser.ts'
import { withFolder } from './with-folder.ts'

type Probe = {
  /** Settles once the toolkit has drawn the first image. Answers the time at which each step was done. */
  readonly firstImage: Promise<{ opened: number; asked: number; read: number; decoded: number; shown: number; drawn: number }>
  /** The time at which so many files had been read. */
  allRead(files: number): Promise<number>
  /** Scrolls on as soon as a slice is on screen. Answers the slices a second. */
  scroll(slices: number, direction: 1 | -1): Promise<number>
}

declare global {
  // oxlint-disable-next-line no-var
  var probe: Probe
  // oxlint-disable-next-line no-var
  var toolkit: BareToolkit
}

/** Runs in the page. The toolkit's events do not bubble, but a capturing listener on the window gets them all. */
function installProbe(): void {
  const reader = (globalThis.toolkit ?? globalThis.vexa) as { readFile(...args: unknown[]): Promise<unknown> }
  const readFile = reader.readFile
  const times = { opened: 0, asked: 0, read: 0, decoded: 0, shown: 0, drawn: 0 }
  const reads: number[] = []
  reader.readFile = async (...args) => {
    times.asked ||= performance.now()
    const bytes = await readFile(...args)
    reads.push(performance.now())
    times.read ||= reads[0]!
    return bytes
  }
  addEventListener('click', () => (times.opened = performance.now()), { capture: true, once: true })

  // The program draws the first image itself, as a still picture, before the toolkit is ready.
  new MutationObserver((_, observer) => {
    if (!document.querySelector('[data-qa="still-picture"]')) return
    observer.disconnect()
    times.decoded = performance.now()
    // A task of this priority runs right after the frame that shows the picture, and before other work of the program.
    requestAnimationFrame(() => void scheduler.postTask(() => (times.shown ||= performance.now()), { priority: 'user-blocking' }))
  }).observe(document, { childList: true, subtree: true })

  const next = (type: string) => new Promise<Event>((resolve) => addEventListener(type, resolve, { capture: true, once: true }))
  const firstImage = async () => {
    // The program first has the toolkit draw an image of its own, to warm it up. That comes before any file is read.
    do await next('CORNERSTONE_STACK_NEW_IMAGE')
    while (!times.read)
    times.decoded ||= performance.now()
    const { target } = await next('CORNERSTONE_IMAGE_RENDERED')
    // The event comes before the image is drawn. Reading a pixel waits for that.
    const canvas = (target as Element).querySelector('canvas')!
    canvas.getContext('2d')!.getImageData(canvas.width / 2, canvas.height / 2, 1, 1)
    times.drawn = performance.now()
    times.shown ||= times.drawn
    return times
  }

  globalThis.probe = {
    firstImage: firstImage(),
    async allRead(count) {
      while (reads.length < count) await new Promise((resolve) => setTimeout(resolve, 5))
      return reads[count - 1]!
    },
    async scroll(slices, direction) {
      const canvas = document.querySelector('.viewport-element canvas')!
      const start = performance.now()
      for (let slice = 0; slice < slices; slice++) {
        const isNew = next('CORNERSTONE_STACK_NEW_IMAGE')
        const step = { deltaY: direction * 100, wheelDeltaY: direction * -120, bubbles: true, cancelable: true }
        canvas.dispatchEvent(new WheelEvent('wheel', step))
        await isNew
        await next('CORNERSTONE_IMAGE_RENDERED')
      }
      return (slices * 1000) / (performance.now() - start)
    },
  }
}

/** Starts the program and opens the folder as a user does. The work begins when the first image is on screen. */
export async function inOrvelle<T>(folder: string, work: (page: Page, program: RunningProgram) => Promise<T>): Promise<T> {
  const program = await startProgram()
  try {
    await program.page.evaluate(installProbe)
    await program.answerDialog(folder)
    await program.page.getByRole('button', { name: 'Open folder' }).first().click()
    await program.page.evaluate(() => probe.firstImage)
    return await work(program.page, program)
  } finally {
    await program.close()
  }
}

/** Makes the window as large as that of the program. In a smaller one less would have to be drawn. */
async function maximise(page: Page): Promise<void> {
  const browser = await page.context().newCDPSession(page)
  const { windowId } = await browser.send('Browser.getWindowForTarget')
  await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'maximized' } })
  await browser.detach()
}

/** Opens the files with the bare toolkit, in an element of this size. */
export async function inBareToolkit<T>(files: readonly string[], size: Size, work: (page: Page) => Promise<T>): Promise<T> {
  const root = path.join(import.meta.dirname, 'bare-toolkit')
  return withFolder(async (pagesFolder) => {
    await build({ root, configFile: path.join(root, '../../vite.config.ts'), logLevel: 'error', build: { outDir: pagesFolder, emptyOutDir: true } })
    const browser = await startPlainBrowser({ pagesFolder })
    try {
      await browser.page.waitForFunction(() => 'toolkit' in globalThis)
      await maximise(browser.page)
      await browser.page.evaluate(installProbe)
      await browser.page.evaluate(
        ([paths, { width, height }]) => {
          document.body.click()
          return toolkit.open(paths, width, height)
        },
        [files, size] as const,
      )
      await browser.page.evaluate(() => probe.firstImage)
      return await work(browser.page)
    } finally {
      await browser.close()
    }
  })
}

export type Size = { readonly width: number; readonly height: number }

export async function sizeOfImage(page: Page): Promise<Size> {
  return (await page.locator('.viewport-element').first().boundingBox())!
}

/** Reads a pixel of each picture, which waits until the pictures are drawn. */
export const readPixels = (page: Page): Promise<void> =>
  page.evaluate(() => {
    const pictures = document.querySelectorAll<HTMLCanvasElement>('.viewport-element canvas')
    for (const picture of pictures) picture.getContext('2d')!.getImageData(0, 0, 1, 1)
  })
