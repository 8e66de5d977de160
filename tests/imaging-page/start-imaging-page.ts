import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { writeFiles } from '../dicom/write-files.ts'
import { startPlainBrowser } from '../plain-browser.ts'
import type { ImagingPage } from './page.ts'

declare global {
  // oxlint-disable-next-line no-var
  var imaging: ImagingPage
}

type RunningPage = { readonly page: Page; close(): Promise<void> }

/** A page that shows these images as one stack, in a cell of this size. */
export async function startImagingPage(images: Readonly<Record<string, Buffer>>, width: number, height: number): Promise<RunningPage> {
  const folder = await mkdtemp(path.join(tmpdir(), 'orvelle-imaging-page-'))
  const pagesFolder = path.join(folder, 'pages')
  const configFile = path.join(import.meta.dirname, '../../vite.config.ts')
  await build({ root: import.meta.dirname, configFile, logLevel: 'error', build: { outDir: pagesFolder, minify: false } })
  await writeFiles(folder, images)
  const browser = await startPlainBrowser({ pagesFolder })
  const { page } = browser
  await page.waitForFunction(() => 'imaging' in globalThis)
  const files = Object.keys(images).map((name) => path.join(folder, name))
  await page.evaluate(([files, width, height]) => imaging.show(files, width, height), [files, width, height] as const)
  return {
    page,
    async close() {
      await browser.close()
      await rm(folder, { recursive: true, force: true })
    },
  }
}
