/**
 * The user writes the words of each new label and arrow. The tool that draws them sends a request, and the cell in which
 * they are drawn asks the user and answers. A page has only one request at a time.
 */
import { annotationsOfViewport, awaitWords, holdAnnotation, redrawAnnotations, showPointer, type Annotation } from '../../imaging/index.ts'

type Kind = 'arrow' | 'label'

export type TextRequest = {
  readonly kind: Kind
  readonly viewportId: string
  /** The words that the arrow has so far. Empty for a new drawing. */
  readonly text: string
  /** Call with each change of what the user has typed so far. */
  readonly type: (text: string) => void
  /** Undefined means that the user has cancelled: a new drawing goes, and an old one keeps its words. */
  readonly answer: (text: string | undefined) => void
  /** Call when the user goes on with something else. What he has typed counts. */
  readonly leave: () => void
}

const EVENTS: Readonly<Record<Kind, string>> = { arrow: 'vexa:annotationTextRequested', label: 'vexa:labelTextRequested' }
const ANSWERED = 'vexa:textRequestAnswered'

let pending: TextRequest | undefined

export const pendingTextRequest = (): TextRequest | undefined => pending

function request(kind: Kind, viewportId: string, text: string, done: (text: string | undefined) => void): void {
  pending?.leave()
  let typed = text
  const asked: TextRequest = {
    kind,
    viewportId,
    text,
    type: (now) => void (typed = now),
    answer(given) {
      if (pending !== asked) return
      pending = undefined
      window.dispatchEvent(new Event(ANSWERED))
      endWaiting()
      done(given?.trim())
    },
    leave: () => asked.answer(typed),
  }
  const endWaiting = awaitWords(viewportId, asked.leave)
  pending = asked
  window.dispatchEvent(new Event(EVENTS[kind]))
}

/** Calls the listener for each new request, and once it is answered, whoever did so. Answers the function that ends it. */
export function followTextRequests(listener: () => void): () => void {
  const types = [...Object.values(EVENTS), ANSWERED]
  for (const type of types) window.addEventListener(type, listener)
  return () => {
    for (const type of types) window.removeEventListener(type, listener)
  }
}

/** The toolkit deletes an arrow whose text is empty. An arrow without words gets this invisible character until it is kept. */
const NO_WORDS = '\u2060'

type Done = (text: string) => void

/** The function by which the toolkit's label tool asks for words in this viewport. */
export const labelTextCallbacks = (viewportId: string) => ({
  getTextCallback(done: Done) {
    request('label', viewportId, '', (text) => {
      done(text ?? '')
      if (!text) showPointer(viewportId)
    })
  },
})

/** Asks for the words of an arrow that is drawn without the toolkit. `text` is what it says already. */
export const askForArrowText = (viewportId: string, done: (text: string | undefined) => void, text = ''): void => request('arrow', viewportId, text, done)

/** The functions by which the toolkit's arrow tool asks for words in this viewport. */
export const arrowTextCallbacks = (viewportId: string) => ({
  getTextCallback(done: Done) {
    request('arrow', viewportId, '', (text) => {
      done(text === undefined ? '' : text || NO_WORDS)
      for (const { data } of annotationsOfViewport(viewportId)) if (data.label === NO_WORDS) data.label = ''
      redrawAnnotations(viewportId)
    })
  },
  changeTextCallback(arrow: Annotation, _event: unknown, done: Done) {
    request('arrow', viewportId, arrow.data.label ?? '', (text) => {
      if (text === undefined) return
      const letGo = holdAnnotation(arrow)
      done(text)
      letGo()
    })
  },
})
