import { useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useStore } from 'zustand'
import type { Point2 } from '#shared/lesions/volume-records.ts'
import { isPressSpent, useEscape, useKeys } from '../../../ui/index.ts'
import { useImageElement } from '../../draw/lesion-layer.tsx'
import { layPenDown } from '../../draw/pen.ts'
import { placeAt } from '../../draw/place.ts'
import { useMeasuredCell } from '../../measured/use-measured-cell.ts'
import { tell, tellSet, wizardIn, wizardOf, type Flow } from '../run/flow.ts'
import { hasBox } from '../run/next-wizard.ts'
import { BoxLayer } from './box-layer.tsx'
import { pickSeed } from './pick-seed.ts'
import { PressLayer } from './press-layer.tsx'
import { RangeLayer } from './range-layer.tsx'

/** Shows seed, range and box of the semi-automatic method on the image, and lets the user set them there. */
export function WizardOnImage({ flow }: { readonly flow: Flow }) {
  const { cell } = flow
  const { viewportId } = cell
  const shownCell = useMeasuredCell()
  const element = useImageElement(viewportId)
  const wizard = useStore(cell.lesions, (list) => wizardIn(list, flow))
  const { step, busy, range, showsRange, box } = wizard
  const [isHidden, setHidden] = useState(false)
  useKeys('lesionRange', {
    hide() {
      setHidden(true)
      return () => setHidden(false)
    },
  })
  const takesPresses = busy === 'picking' || busy === 'drawingBox'
  useEscape(takesPresses, () => tell(flow, { type: 'stopped' }))
  // The pen is put down in all steps but the correction, so that it does not draw while the user picks a seed or a box.
  const isCorrecting = step === 5 && busy === null
  useEffect(() => {
    if (!isCorrecting) layPenDown(cell)
  }, [cell, isCorrecting])
  // Whoever chooses a tool meanwhile means to use it.
  useEffect(() => (takesPresses ? cell.tools.activeTool.subscribe(() => tell(flow, { type: 'stopped' })) : undefined), [cell, flow, takesPresses])

  return element && createPortal(
    <>
      {step < 5 && range && showsRange && !isHidden && busy !== 'growing' && <RangeLayer viewportId={viewportId} {...range} />}
      {step < 5 && box && (
        <BoxLayer
          cell={cell}
          box={box}
          onChange={hasBox(wizard) && busy !== 'growing' ? (changed) => tell(flow, { type: 'boxChanged', box: changed }) : undefined}
        />
      )}
      {busy === 'picking' && <PressLayer cursor="picks" onUp={(event) => !isPressSpent() && void pickSeed(flow, event, shownCell)} />}
      {busy === 'drawingBox' && <BoxPen flow={flow} />}
    </>,
    element,
  )
}

function BoxPen({ flow }: { readonly flow: Flow }) {
  const from = useRef<Point2>(undefined)
  const dragTo = (pointer: Pick<PointerEvent, 'clientX' | 'clientY'>) => {
    const to = placeAt(flow.cell, pointer)?.at
    if (from.current && to) tell(flow, { type: 'boxDragged', box: { x0: from.current[0], y0: from.current[1], x1: to[0], y1: to[1] } })
  }
  return (
    <PressLayer
      cursor="draws"
      onDown={(event) => {
        from.current = placeAt(flow.cell, event)?.at
      }}
      onMove={dragTo}
      onUp={(event) => {
        dragTo(event)
        tellSet(flow, { type: 'boxReleased' }, { ...wizardOf(flow), box: null })
      }}
    />
  )
}
