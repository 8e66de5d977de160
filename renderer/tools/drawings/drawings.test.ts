import { eventTarget, triggerEvent } from '@cornerstonejs/core'
import { annotation as toolkit, Enums } from '@cornerstonejs/tools'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Annotation } from '../../imaging/index.ts'
import { beginEdit, followDrawings, forgetAllDrawings, history } from './drawings.ts'

// The toolkit asks whether it was given one.
vi.stubGlobal('HTMLDivElement', EventTarget)

function put(id: string, toolName = 'Length', referencedImageId = 'image'): Annotation {
  const annotation = { annotationUID: id, metadata: { toolName, referencedImageId }, data: { label: id } } as unknown as Annotation
  toolkit.state.addAnnotation(annotation, 'exam')
  return annotation
}
const complete = (annotation: Annotation) => triggerEvent(eventTarget, Enums.Events.ANNOTATION_COMPLETED, { annotation })
const steps = () => history.getState().undo

beforeEach(forgetAllDrawings)

test('a new drawing is a step for undo, once, before anybody else hears of it', () => {
  const heard: number[] = []
  const end = followDrawings({ onDrawn: () => heard.push(steps().length) })
  const line = put('line')
  complete(line)
  complete(line)
  complete(put('crosshair', 'Crosshairs'))
  end()
  expect(heard).toEqual([1])
  expect(steps()).toEqual([{ places: ['image'], brought: ['line'], took: [] }])
})

test('what somebody claims is nobody else’s', () => {
  const onDrawn = vi.fn()
  const ends = [followDrawings({ onDrawn }), followDrawings({ claim: ({ annotationUID }) => annotationUID === 'calibration' })]
  complete(put('calibration'))
  complete(put('line'))
  for (const end of ends) end()
  expect(onDrawn).toHaveBeenCalledTimes(1)
  expect(steps().map(({ brought }) => brought)).toEqual([['line']])
})

test('an edit is one step, whatever it changes, and remembers how everything was', () => {
  const outline = put('outline', 'PlanarFreehandROI')
  put('elsewhere', 'PlanarFreehandROI', 'next image')
  const done = beginEdit(['image'])
  outline.data.label = 'grown'
  const second = put('second', 'PlanarFreehandROI')
  done()
  complete(second)
  expect(steps()).toHaveLength(1)
  expect(steps()[0]).toMatchObject({ brought: ['outline', 'second'], took: [{ data: { label: 'outline' } }] })
})
