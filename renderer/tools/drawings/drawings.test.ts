import { cache, eventTarget, triggerEvent } from '@cornerstonejs/core'
import { annotation as toolkit, Enums } from '@cornerstonejs/tools'
import { beforeEach, expect, test, vi } from 'vitest'
import { showDrawingsOn, type Annotation } from '../../imaging/index.ts'
import { beginEdit, deleteSelectedDrawings, followDrawings, forgetAllDrawings, history, noteShownImages, reverse, selectedDrawings } from './drawings.ts'

// The toolkit tests whether an element is one of these, and Node has no such class.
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
  expect(steps()).toEqual([{ images: ['image'], brought: ['line'], took: [] }])
})

test('a drawing that a listener claims is no step for undo, and no other listener hears of it', () => {
  const onDrawn = vi.fn()
  const ends = [followDrawings({ onDrawn }), followDrawings({ claim: ({ annotationUID }) => annotationUID === 'calibration' })]
  complete(put('calibration'))
  complete(put('line'))
  for (const end of ends) end()
  expect(onDrawn).toHaveBeenCalledTimes(1)
  expect(steps().map(({ brought }) => brought)).toEqual([['line']])
})

test('an edit is one step, whatever it changes, and keeps how everything was', () => {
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

test('what is deleted together comes back together, once its image is on screen', () => {
  const ids = ['one', 'two']
  for (const id of ids) toolkit.selection.setAnnotationSelected(put(id).annotationUID!, true, true)
  deleteSelectedDrawings()
  const left = () => toolkit.state.getAllAnnotations().map(({ annotationUID }) => annotationUID)
  expect([left(), reverse('undo')]).toEqual([[], false])
  const hide = showDrawingsOn('image')
  expect(reverse('undo')).toBe(true)
  hide()
  expect(left()).toEqual(ids)
})

test('nothing stays selected that the user cannot see', () => {
  const hide = showDrawingsOn('shown')
  for (const image of ['shown', 'hidden']) toolkit.selection.setAnnotationSelected(put(image, 'Length', image).annotationUID!, true, true)
  noteShownImages()
  hide()
  expect(selectedDrawings.getState().map(({ annotationUID }) => annotationUID)).toEqual(['shown'])
})

test('drawings on the planes of a tilted series go along when more images move these planes, and so do those that undo brings back', () => {
  const grid = { columns: 1, rows: 1, slices: 5, origin: [0, 0, 0], spacing: [1, 1, 1], direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]], lean: [0, 0.5, 0] }
  vi.spyOn(cache, 'getVolume').mockReturnValue({ additionalDetails: { grid } } as never)
  const hide = showDrawingsOn('volume')
  const draw = (id: string) => {
    const drawing = put(id)
    // There were 3 slices until now.
    Object.assign(drawing.metadata!, { volumeSpace: 'volume', origin: [0, 0.5, 0] })
    drawing.data.handles = { points: [[1, 2, 3]] }
  }
  draw('deleted')
  toolkit.selection.setAnnotationSelected('deleted', true, true)
  deleteSelectedDrawings()
  draw('kept')
  for (const _ of ['first', 'again']) noteShownImages()
  reverse('undo')
  hide()
  expect(toolkit.state.getAllAnnotations().map(({ data }) => data.handles?.points)).toEqual([[[1, 2.5, 3]], [[1, 2.5, 3]]])
})
