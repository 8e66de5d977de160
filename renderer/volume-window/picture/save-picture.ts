/** Saves, copies and prints pictures. */
import { holdWork } from '../../leaving/index.ts'
import { i18n } from '../../ui/index.ts'

async function pngOf(canvas: HTMLCanvasElement): Promise<Blob> {
  const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
  if (!png) throw new Error('No memory for the picture')
  return png
}

const bytesOf = async (canvas: HTMLCanvasElement) => new Uint8Array(await (await pngOf(canvas)).arrayBuffer())

/** Asks the user where to save the picture, and proposes a file name that ends with today's date. */
export async function savePicture(canvas: HTMLCanvasElement, name: string) {
  const t = i18n.getFixedT(null, 'common')
  const date = new Date().toISOString().slice(0, 10)
  const bytes = await bytesOf(canvas)
  // The host goes on without this window, but not without any: on a slow drive the program could end before the file is written.
  holdWork({ exports: 1 })
  return vexa.saveExportFile(bytes, `${name}_${date}.png`, [{ name: t('exportFilters.imagePng'), extensions: ['png'] }])
    .finally(() => holdWork({ exports: 0 }))
}

export const copyPicture = async (canvas: HTMLCanvasElement) => vexa.copyImageToClipboard(await bytesOf(canvas))

/** Some systems never report that printing is done. The picture is then removed after this time. */
const MOST_PRINTING_MS = 60_000

/**
 * One sheet, turned to suit the picture, which becomes as large as the sheet allows. Without a margin box of its own, the sheet
 * would have the page's address at the bottom.
 */
const sheetFor = ({ width, height }: HTMLCanvasElement): string => `
  @page { size: ${width > height ? 'landscape' : 'portrait'}; margin: 12mm; @bottom-left { content: '' } }
  img { position: fixed; inset: 0; width: 100%; height: 100%; object-fit: contain }
`

/** Opens the system's print dialog. Answers false if this window cannot print. */
export async function printPicture(canvas: HTMLCanvasElement, title: string): Promise<boolean> {
  const address = URL.createObjectURL(await pngOf(canvas))
  const frame = document.createElement('iframe')
  frame.style.cssText = 'position: fixed; right: 0; bottom: 0; width: 0; height: 0; border: 0'
  document.body.append(frame)
  const { contentWindow: page } = frame
  const end = () => {
    URL.revokeObjectURL(address)
    frame.remove()
  }
  if (!page) {
    end()
    return false
  }
  const sheet = new (page as Window & typeof globalThis).CSSStyleSheet()
  sheet.replaceSync(sheetFor(canvas))
  page.document.adoptedStyleSheets = [sheet]
  page.document.title = title
  const image = page.document.createElement('img')
  image.alt = 'MPR'
  image.src = address
  page.document.body.append(image)
  await image.decode()
  page.addEventListener('afterprint', end, { once: true })
  setTimeout(end, MOST_PRINTING_MS)
  const focused = document.activeElement
  const windowTitle = document.title
  // The browser names the print job and a PDF after the window, whose title holds the patient's name. The picture holds none.
  document.title = title
  page.focus()
  page.print()
  document.title = windowTitle
  // The frame may stay for a while, and would keep all keys from the window.
  frame.blur()
  if (focused instanceof HTMLElement) focused.focus()
  return true
}
