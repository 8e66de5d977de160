/** Tells the toolkit, for every viewport of the page, how its tools ask for words and which figures stand beside their drawings. */
import { useStore } from 'zustand'
import { redrawAnnotations, setUpTool } from '../imaging/index.ts'
import { i18n, readStored, writeStored } from '../ui/index.ts'
import { calibrationFactor, takeCalibrationLine } from './calibration/calibrations.ts'
import { followDrawings } from './drawings/drawings.ts'
import { TOOLS, type Tool } from './records/tools.ts'
import { drawingChoices } from './styles/drawing-choices.ts'
import type { Lines } from './texts/measurement-texts.ts'

const areMeasurementLabelsVisible = (): boolean => drawingChoices.getState().areTextsShown
export const useMeasurementLabelsVisible = (): boolean => useStore(drawingChoices, ({ areTextsShown }) => areTextsShown)

const LABELS_KEY = 'orvelle.viewer.measurementLabels'

export function setMeasurementLabelsVisible(areTextsShown: boolean): void {
  drawingChoices.setState({ areTextsShown })
  writeStored(LABELS_KEY, areTextsShown ? '1' : '0')
}

/** To be called by windows with a button that brings hidden figures back. Those without one always show them. */
export const recallMeasurementLabels = (): void => drawingChoices.setState({ areTextsShown: readStored(LABELS_KEY) !== '0' })

for (const { toolkit, lines, setUp } of Object.values<Tool>(TOOLS)) {
  const getTextLines: Lines = (...drawing) => (lines && areMeasurementLabelsVisible() ? lines(...drawing) : [])
  setUpTool(toolkit, (viewportId) => ({ ...(lines && { getTextLines }), ...setUp?.(viewportId) }))
}
setUpTool('ScaleOverlay', () => ({ calibrationFactor }))
i18n.on('languageChanged', () => redrawAnnotations())
followDrawings({ claim: takeCalibrationLine })
