/**
 * Reads and draws PDF documents, which are parsed in a thread of their own. Nothing here runs their scripts or follows
 * their links.
 */
import { getDocument, PDFWorker, VerbosityLevel, type PDFDocumentProxy, type PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'
// The build makes a worker of this module.
// oxlint-disable-next-line import/default
import ParserThread from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?worker'
import { sizeCanvas } from '../pane/output-scale.ts'

export type OpenPdf = { readonly document: PDFDocumentProxy; readonly close: () => void }

/**
 * Where the program keeps what documents need besides themselves: fonts and writing systems that they only name, and
 * decoders for their images.
 */
const partsFolder = (name: string) => new URL(`pdf/${name}/`, window.location.href).href

/** Takes the bytes over. Rejects when they are no document with at least one page. */
export async function openPdf(data: Uint8Array): Promise<OpenPdf> {
  const thread = new ParserThread()
  const worker = PDFWorker.create({ port: thread })
  const task = getDocument({
    data,
    worker,
    disableRange: true,
    disableStream: true,
    useSystemFonts: true,
    verbosity: VerbosityLevel.ERRORS,
    cMapUrl: partsFolder('cmaps'),
    standardFontDataUrl: partsFolder('standard_fonts'),
    wasmUrl: partsFolder('wasm'),
    iccUrl: partsFolder('iccs'),
  })
  const end = () => {
    worker.destroy()
    thread.terminate()
  }
  const close = () => void task.destroy().then(end, end)
  try {
    const document = await task.promise
    if (document.numPages < 1) throw new Error('The document has no pages')
    return { document, close }
  } catch (error) {
    close()
    throw error
  }
}

/** Draws a page on a new canvas. `scaleFor` gets the width of the page in its own units. Rejects once the signal fires. */
export async function drawPage(
  { document }: OpenPdf,
  pageNumber: number,
  scaleFor: (width: number) => number,
  signal: AbortSignal,
): Promise<{ readonly canvas: HTMLCanvasElement; readonly scale: number }> {
  const page: PDFPageProxy = await document.getPage(pageNumber)
  try {
    signal.throwIfAborted()
    const scale = scaleFor(page.getViewport({ scale: 1 }).width)
    const viewport = page.getViewport({ scale })
    const canvas = window.document.createElement('canvas')
    const pixels = sizeCanvas(canvas, viewport.width, viewport.height)
    // Notes, stamps and filled-in forms are drawn as well, since a report may have its findings there.
    const drawing = page.render({ canvas, viewport, transform: [pixels, 0, 0, pixels, 0, 0] })
    signal.addEventListener('abort', () => drawing.cancel(), { once: true })
    await drawing.promise
    signal.throwIfAborted()
    return { canvas, scale }
  } finally {
    page.cleanup()
  }
}
