/** Tells the toolkit, for every viewport of the page, how its tools ask for words and which figures stand beside their drawings. */
import { useStore } from 'zustand'
import { redrawAnnotations, setUpTool } from '../imaging/index.ts'
import { i18n } from '../ui/index.ts'
import { calibrationFactor, takeCalibrationLine } from './calibration/calibrations.ts'
import { followDrawings } from './drawings/drawings.ts'
import { TOOLS, type Tool } from './records/tools.ts'
import { drawingChoices } from './styles/drawing-choices.ts'
import type { Lines } from './texts/measurement-texts.ts'

const areMeasurementLabelsVisible = (): boolean => drawingChoices.getState().areTextsShown
export const useMeasurementLabelsVisible = (): boolean => useStore(drawingChoices, ({ areTextsShown }) => areTextsShown)
export const setMeasurementLabelsVisible = (areTextsShown: boolean): void => drawingChoices.setState({ areTextsShown })

for (const { toolkit, lines, setUp } of Object.values<Tool>(TOOLS)) {
  const getTextLines: Lines = (...drawing) => (lines && areMeasurementLabelsVisible() ? lines(...drawing) : [])
  setUpTool(toolkit, (viewportId) => ({ ...(lines && { getTextLines }), ...setUp?.(viewportId) }))
}
setUpTool('ScaleOverlay', () => ({ calibrationFactor }))
i18n.on('languageChanged', () => redrawAnnotations())
followDrawings({ claim: takeCalibrationLine })
