/** PDF documents, parsed in a thread of their own. Nothing here could run their scripts or follow their links. */
import { getDocument, PDFWorker, VerbosityLevel, type PDFDocumentProxy, type PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'
// The build makes a worker of it.
// oxlint-disable-next-line import/default
import ParserThread from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?worker'
import { sizeCanvas } from '../pane/output-scale.ts'

export type OpenPdf = { readonly document: PDFDocumentProxy; readonly close: () => void }

/** What documents need besides themselves: fonts and writing systems that they only name, and decoders of their images. */
const partsFolder = (name: string) => new URL(`pdf/${name}/`, window.location.href).href

/** Takes the bytes over. Fails when they cannot be read as a document with at least one page. */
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

/** Draws the page on a canvas of its own. `scale` is told the page's width in its own units. Rejects once the signal fires. */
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
    // With notes, stamps and what is filled in to forms: a report may have its findings there.
    const drawing = page.render({ canvas, viewport, transform: [pixels, 0, 0, pixels, 0, 0] })
    signal.addEventListener('abort', () => drawing.cancel(), { once: true })
    await drawing.promise
    signal.throwIfAborted()
    return { canvas, scale }
  } finally {
    page.cleanup()
  }
}
