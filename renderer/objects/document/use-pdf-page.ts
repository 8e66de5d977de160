import { useEffect, useState } from 'react'
import { reportUsage } from '../../analytics/index.ts'
import { keepMiddle } from '../pane/keep-middle.ts'
import { useElementSize } from '../pane/use-element-size.ts'
import { drawPage, type OpenPdf } from './pdf.ts'

type PageOnStage = {
  readonly pdf: OpenPdf | null
  readonly pageNumber: number
  /** Null fits the page to the width of the stage. */
  readonly zoom: number | null
  readonly stage: HTMLElement | null
  /** The element that holds the picture of the page. */
  readonly holder: HTMLElement | null
}

/** Draws the page again whenever its number or its size changes. Until the new picture is ready, the last one stays. */
export function usePdfPage({ pdf, pageNumber, zoom, stage, holder }: PageOnStage) {
  const [drawn, setDrawn] = useState({ scale: 1, hasFailed: false })
  const { width } = useElementSize(stage)
  useEffect(() => {
    if (!pdf || !stage || !holder) return undefined
    const left = new AbortController()
    const scaleFor = (pageWidth: number) => zoom ?? (width / pageWidth || 1)
    const draw = () => void drawPage(pdf, pageNumber, scaleFor, left.signal).then(
      ({ canvas, scale }) => {
        // After the graphics process has crashed, the browser gives back an empty canvas.
        canvas.oncontextrestored = draw
        putOnStage(canvas, pageNumber, stage, holder)
        setDrawn({ scale, hasFailed: false })
        if (pageNumber !== 1) return
        reportUsage({ type: 'featureUsed', feature: 'pdf_report' })
        reportUsage({ type: 'featureResult', feature: 'pdf_report', result: 'ok' })
      },
      () => {
        if (left.signal.aborted) return
        reportUsage({ type: 'featureResult', feature: 'pdf_report', result: 'failed', error: 'parseError' })
        setDrawn(({ scale }) => ({ scale, hasFailed: true }))
      },
    )
    draw()
    return () => left.abort()
  }, [pdf, pageNumber, zoom, width, stage, holder])
  return drawn
}

/** Shows the new picture. Another page begins at its top, while the same page in another size keeps its middle where it was. */
function putOnStage(canvas: HTMLCanvasElement, pageNumber: number, stage: HTMLElement, holder: HTMLElement): void {
  const { scrollLeft, scrollTop, clientWidth, clientHeight } = stage
  const { offsetWidth, offsetHeight } = holder
  const isSamePage = holder.dataset.page === String(pageNumber)
  holder.dataset.page = String(pageNumber)
  holder.replaceChildren(canvas)
  stage.scrollTo({
    left: offsetWidth > clientWidth ? keepMiddle(scrollLeft, clientWidth, offsetWidth, holder.offsetWidth) : (holder.offsetWidth - clientWidth) / 2,
    top: isSamePage && offsetHeight > 0 ? keepMiddle(scrollTop, clientHeight, offsetHeight, holder.offsetHeight) : 0,
    behavior: 'instant',
  })
}
