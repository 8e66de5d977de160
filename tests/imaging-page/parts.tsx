import { createRoot } from 'react-dom/client'
import { CalibrationControl, CalibrationDialog, DrawingTextPrompt, HistogramSection, StylePanel } from '../../renderer/tools/index.ts'

const container = document.createElement('div')
const root = createRoot(container)

const SERIES = { seriesUID: 'cell', holds: () => true }

/** Shows the panels that belong to the drawings on the image, such as the histogram of a region. */
export function showParts(isActive = true): void {
  document.body.append(container)
  root.render(
    <>
      <DrawingTextPrompt viewportId="cell" isActive={isActive} />
      <CalibrationControl series={SERIES} />
      <CalibrationDialog />
      <StylePanel />
      <HistogramSection viewportId="cell" />
    </>,
  )
}
