import { createRoot } from 'react-dom/client'
import { stackView } from '../../renderer/imaging/index.ts'
import { CalibrationControl, CalibrationDialog, DrawingTextPrompt, HistogramSection, StylePanel } from '../../renderer/tools/index.ts'

/** What a window shows of the drawings in the cell besides the drawings themselves. */
const place = document.createElement('div')
const root = createRoot(place)

/** For the image on screen. */
export function showParts(isActive = true): void {
  document.body.append(place)
  root.render(
    <>
      <DrawingTextPrompt viewportId="cell" isActive={isActive} />
      <CalibrationControl imageId={stackView('cell')?.imageId()} />
      <CalibrationDialog />
      <StylePanel />
      <HistogramSection />
    </>,
  )
}
