/** What the toolkit's tools write beside what they draw, and whom they ask for words, in every viewport of the page. */
import { useStore } from 'zustand'
import { redrawAnnotations, setUpTool } from '../../imaging/index.ts'
import { i18n } from '../../ui/index.ts'
import { choose, drawingChoices } from '../styles/drawing-choices.ts'
import { angleLines, bidirectionalLines, cobbLines, lengthLines, probeLines, regionLines, type Lines } from './measurement-texts.ts'
import { arrowTextCallbacks, labelTextCallbacks } from './text-request.ts'

/**
 * The keys are the names under which `setUpTool` finds the toolkit's tools, so they must match
 * those exactly.
 */
const TEXTS: Readonly<Record<string, Lines>> = {
  Length: lengthLines,
  Bidirectional: bidirectionalLines,
  Angle: angleLines,
  CobbAngle: cobbLines,
  Probe: probeLines,
  RectangleROI: regionLines,
  EllipticalROI: regionLines,
  PlanarFreehandROI: regionLines,
}

/**
 * Reads the store directly, because the toolkit calls it outside React. Components use the hook
 * below, which renders them anew on a change.
 */
const areMeasurementLabelsVisible = (): boolean => drawingChoices.getState().areTextsShown
export const useMeasurementLabelsVisible = (): boolean => useStore(drawingChoices, ({ areTextsShown }) => areTextsShown)
export const setMeasurementLabelsVisible = (areTextsShown: boolean): void => choose({ areTextsShown })

for (const [name, linesOf] of Object.entries(TEXTS)) {
  // The switch is read at each call and not at set-up, so hiding the texts takes effect with the
  // next drawing. An empty list means no text.
  const getTextLines: Lines = (...drawing) => (areMeasurementLabelsVisible() ? linesOf(...drawing) : [])
  setUpTool(name, () => ({ getTextLines }))
}
// The lines are translated only while a measurement is drawn. Without this, old words would stay
// until something else caused a redraw.
i18n.on('languageChanged', () => redrawAnnotations())
setUpTool('Label', labelTextCallbacks)
setUpTool('ArrowAnnotate', (viewportId) => ({ ...arrowTextCallbacks(viewportId), arrowHeadStyle: 'standard' }))
