/**
 * A label, or an arrow, wants its words. The tool that draws it waits for the answer; the cell that it is drawn in
 * asks the user. The page holds one request at a time.
 */
import { annotationsOfViewport, redrawAnnotations, showPointer, type Annotation } from '../../imaging/index.ts'

type Kind = 'arrow' | 'label'

export type TextRequest = {
  readonly kind: Kind
  readonly viewportId: string
  /** What is there so far. */
  readonly text: string
  /** Nothing means that the user thinks better of it: what is new goes again, what was there stays as it was. */
  readonly answer: (text: string | undefined) => void
}

const EVENTS: Readonly<Record<Kind, string>> = { arrow: 'vexa:annotationTextRequested', label: 'vexa:labelTextRequested' }

let pending: TextRequest | undefined

export const pendingTextRequest = (): TextRequest | undefined => pending

function request(kind: Kind, viewportId: string, text: string, done: (text: string | undefined) => void): void {
  // Whoever draws on without an answer leaves the last one as it is.
  pending?.answer(pending.text)
  const asked: TextRequest = {
    kind,
    viewportId,
    text,
    answer(given) {
      if (pending !== asked) return
      pending = undefined
      done(given?.trim())
    },
  }
  pending = asked
  window.dispatchEvent(new Event(EVENTS[kind]))
}

/** The listener hears of each new request. */
export function followTextRequests(listener: () => void): () => void {
  for (const type of Object.values(EVENTS)) window.addEventListener(type, listener)
  return () => {
    for (const type of Object.values(EVENTS)) window.removeEventListener(type, listener)
  }
}

/** What an arrow without words is called while the toolkit decides, which drops one that is called nothing. */
const NO_WORDS = '\u2060'

type Done = (text: string) => void

/** For the toolkit's tools of each viewport. */
export const labelTextCallbacks = (viewportId: string) => ({
  getTextCallback(done: Done) {
    request('label', viewportId, '', (text) => {
      done(text ?? '')
      if (!text) showPointer(viewportId)
    })
  },
})

/** For an arrow that the toolkit knows nothing of. */
export const askForArrowText = (viewportId: string, done: (text: string | undefined) => void): void => request('arrow', viewportId, '', done)

export const arrowTextCallbacks = (viewportId: string) => ({
  getTextCallback(done: Done) {
    request('arrow', viewportId, '', (text) => {
      done(text === undefined ? '' : text || NO_WORDS)
      for (const { data } of annotationsOfViewport(viewportId)) if (data.label === NO_WORDS) data.label = ''
      redrawAnnotations(viewportId)
    })
  },
  changeTextCallback(arrow: Annotation, _event: unknown, done: Done) {
    request('arrow', viewportId, arrow.data.label ?? '', (text) => text !== undefined && done(text))
  },
})
