import { createRoot } from 'react-dom/client'
import { useStore } from 'zustand'
import { cellView } from '../../renderer/imaging/index.ts'
import {
  CalibrationControl, CalibrationDialog, calibrations, DrawingTextPrompt, HistogramSection, isCalibrated, resetCalibration, StylePanel,
} from '../../renderer/tools/index.ts'

const container = document.createElement('div')
const root = createRoot(container)

const SERIES = { seriesUID: 'cell', holds: () => true }

const imageOnScreen = () => cellView('cell')?.imageId() ?? ''

function Calibration() {
  const isKnown = useStore(calibrations, () => isCalibrated(imageOnScreen()))
  return <CalibrationControl series={SERIES} isCalibrated={isKnown} onReset={() => resetCalibration(imageOnScreen())} />
}

/** Shows the panels that belong to the drawings on the image, such as the histogram of a region. */
export function showParts(isActive = true): void {
  document.body.append(container)
  root.render(
    <>
      <DrawingTextPrompt viewportId="cell" isActive={isActive} />
      <Calibration />
      <CalibrationDialog />
      <StylePanel />
      <HistogramSection viewportId="cell" />
    </>,
  )
}
