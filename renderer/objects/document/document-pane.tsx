/*
 * Loads an encapsulated PDF and shows one page of it with buttons and keys for paging and zooming.
 * `useObject` runs `load` and holds the opened document, and `usePdfPage` gets that document with
 * the page number, the zoom and the two elements, and reports the scale and whether the page
 * failed. Page number and zoom are kept here, and the buttons and keys change them through one
 * shared set of actions.
 */
import { ChevronLeft, ChevronRight, UnfoldHorizontal, ZoomIn, ZoomOut } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ListedObject } from '#shared/images/listed-object.ts'
import { noteIssue } from '../../imaging/index.ts'
import { IconButton, useKeys } from '../../ui/index.ts'
import { PaneFrame } from '../pane/pane-frame.tsx'
import { PaneMessage } from '../pane/pane-message.tsx'
import type { PaneProps } from '../pane/pane-props.ts'
import { useObject } from '../pane/use-object.ts'
import styles from './document-pane.module.css'
import { DOCUMENT_ZOOM_MAX, DOCUMENT_ZOOM_MIN, stepDocumentZoom } from './document-zoom.ts'
import { openPdf, type OpenPdf } from './pdf.ts'
import { usePdfPage } from './use-pdf-page.ts'

/**
 * Maps each error code to the key of its text. A new code from `load` needs an entry here, since
 * the message is looked up without a fallback.
 */
const ERRORS = {
  notPdf: 'document.notPdf',
  tooLarge: 'document.tooLarge',
  readFailed: 'document.loadError',
  pathDenied: 'document.pathDenied',
  sourceChanged: 'scan.fileChanged',
  parseError: 'document.parseError',
} as const

/**
 * Passes a failed read on unchanged. A document that was read but cannot be opened, or has no
 * pages, becomes `parseError`, so the caller gets a reply in either case instead of a rejection.
 */
async function load(filePath: string, listed: ListedObject) {
  const reply = await vexa.readEncapsulatedDocument(filePath, listed)
  if (!reply.ok) return reply
  try {
    return { ok: true, ...(await openPdf(reply.bytes)) } as const
  } catch {
    return { ok: false, error: 'parseError' } as const
  }
}
/**
 * An open PDF holds a parser thread of its own, which ends only through `close`.
 */
const release = ({ close }: OpenPdf) => close()

/** Shows a PDF document, one page at a time. */
export default function DocumentPane({ file, seriesUID, isActive }: PaneProps) {
  const { t } = useTranslation()
  const opened = useObject(file, load, { feature: 'pdf_report', release })
  const pdf = opened?.ok ? opened : null
  // Both elements are kept in state and not in refs, so that the pane is drawn again, and
  // `usePdfPage` called with them, once they exist. The holder appears only after the document has
  // opened.
  const [stage, setStage] = useState<HTMLElement | null>(null)
  const [holder, setHolder] = useState<HTMLElement | null>(null)
  const [pageNumber, setPageNumber] = useState(1)
  /** The zoom that the user has set. Null fits the page to the width of the pane. */
  const [zoom, setZoom] = useState<number | null>(null)
  const { scale, hasFailed } = usePdfPage({ pdf, pageNumber, zoom, stage, holder })

  // An error in opening comes first. A page that fails to draw is reported with the same text as a
  // document that cannot be parsed.
  const error = opened && !opened.ok ? opened.error : hasFailed ? 'parseError' : undefined
  // Runs as an effect on the error and the series, so that redrawing the pane with the same error
  // does not note it again.
  useEffect(() => {
    if (error) noteIssue('document_open_failed', { seriesUID })
  }, [error, seriesUID])

  // Depends on the document alone, so that one damaged page leaves the others to be read.
  const isReady = pdf !== null
  const pageCount = pdf?.document.numPages ?? 0
  // Keeps the page between 1 and the page count: from page 5 of 5 a step forward stays at 5. The
  // check for readiness matters, because with a count of 0 the page would become 0. The updater
  // form lets quick presses add up.
  const leaf = (pages: number) => isReady && setPageNumber((page) => Math.min(pageCount, Math.max(1, page + pages)))
  // The first step from a fitted page starts at the scale at which that page is shown.
  const step = (direction: number) => isReady && setZoom(stepDocumentZoom(zoom ?? scale, direction))
  // The keys call these directly and pass by the disabled state of the buttons, so paging and
  // zooming check readiness themselves. Zooming in on a page that is fitted at 0.8 sets the zoom
  // to 0.8 × 1.25 = 1, and `fit` returns to null.
  const actions = {
    previousPage: () => void leaf(-1),
    nextPage: () => void leaf(1),
    fit: () => setZoom(null),
    zoomIn: () => void step(1),
    zoomOut: () => void step(-1),
  }
  useKeys('document', actions, isActive)

  // A button is disabled until the document is open, and also where its action would change
  // nothing. The zoom buttons allow 0.001 for rounding, so a scale of 3.9995 already counts as the
  // maximum of 4.
  const button = (name: keyof typeof actions, label: string, icon: React.ReactNode, isUseful: boolean) => (
    <IconButton label={label} icon={icon} disabled={!isReady || !isUseful} onClick={actions[name]} />
  )
  const toolbar = (
    <>
      {button('previousPage', t('document.prevPage'), <ChevronLeft />, pageNumber > 1)}
      {button('nextPage', t('document.nextPage'), <ChevronRight />, pageNumber < pageCount)}
      <span className={styles.page}>{isReady ? t('document.pageLabel', { page: pageNumber, total: pageCount }) : '—'}</span>
      {button('zoomOut', t('document.zoomOut'), <ZoomOut />, scale > DOCUMENT_ZOOM_MIN + 0.001)}
      {button('zoomIn', t('document.zoomIn'), <ZoomIn />, scale < DOCUMENT_ZOOM_MAX - 0.001)}
      {button('fit', t('document.fitWidth'), <UnfoldHorizontal />, true)}
    </>
  )
  return (
    <PaneFrame toolbar={toolbar} stageRef={setStage} isActive={isActive}>
      {error && <PaneMessage isError>{t(ERRORS[error])}</PaneMessage>}
      {!error && !pdf && <PaneMessage>{t('document.loading')}</PaneMessage>}
      {isReady && (
        <div ref={setHolder} hidden={hasFailed} role="img" aria-label={t('document.pageLabel', { page: pageNumber, total: pageCount })} className={styles.sheet} />
      )}
    </PaneFrame>
  )
}
