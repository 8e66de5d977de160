import { annotation as toolkit } from '@cornerstonejs/tools'
import { afterEach, expect, test, vi } from 'vitest'
import { showDrawingsOn, type Annotation } from '../../imaging/index.ts'
import { history, reverse } from '../drawings/drawings.ts'
import { drawingChoices } from './drawing-choices.ts'
import { chooseByHand, restyleByHand } from './own-style.ts'

// The toolkit tests whether an element is one of these, and Node has no such class.
vi.stubGlobal('HTMLDivElement', EventTarget)

afterEach(() => void vi.useRealTimers())

test('moving about in the colour dialog is one step for undo, and the next choice another', () => {
  vi.useFakeTimers()
  const line = { annotationUID: 'line', metadata: { toolName: 'Length', referencedImageId: 'image' }, data: {} } as unknown as Annotation
  toolkit.state.addAnnotation(line, 'exam')
  const choose = (colour: string, afterMs: number) => {
    vi.advanceTimersByTime(afterMs)
    restyleByHand([line], { colour })
    return history.getState().undo.length
  }
  expect([choose('#ff0000', 1000), choose('#ff2000', 50), choose('#ff4000', 50), choose('#0000ff', 1000)]).toEqual([1, 1, 1, 2])
})

test('undo gives all drawings their colours back, and takes none of them', () => {
  const hide = showDrawingsOn('image')
  const { measure } = drawingChoices.getState()
  const { length } = toolkit.state.getAllAnnotations()
  const now = () => [drawingChoices.getState().measure, toolkit.state.getAllAnnotations().length]
  chooseByHand({ measure: '#123456' })
  expect(now()).toEqual(['#123456', length])
  reverse('undo')
  expect(now()).toEqual([measure, length])
  reverse('redo')
  expect(now()).toEqual(['#123456', length])
  hide()
})
