import { expect, test } from 'vitest'
import { linkedViews, NOTHING_LINKED, withLink } from '../state/linked-views.ts'
import { createCellTools } from './cell-tools.ts'

test('a toggle returns to the tool from before, the magnifying glass to scrolling', () => {
  const tools = createCellTools('cell')
  const active = () => tools.activeTool.getState()
  tools.select('length')
  tools.toggle('pan')
  expect(active()).toBe('pan')
  tools.toggle('pan')
  expect(active()).toBe('length')
  tools.select('magnify')
  tools.select('magnify')
  expect(active()).toBe('scroll')
})

test('a tool gets the presses that went to the cursor, also if it was chosen before, and the point stays in sight', () => {
  const tools = createCellTools('cell')
  const point = { position: [1, 2, 3], frameOfReference: 'head' } as const
  tools.select('length')
  linkedViews.setState({ ...withLink(NOTHING_LINKED, 'cursor', true), point }, true)
  tools.select('length')
  expect(linkedViews.getState()).toEqual({ ...NOTHING_LINKED, point })
})

test('a panel gives the tool back that it found, however often it says that it is open', () => {
  const tools = createCellTools('cell')
  tools.select('windowLevel')
  tools.lend(true)
  tools.select('lesion')
  tools.lend(true)
  tools.lend(false)
  expect(tools.activeTool.getState()).toBe('windowLevel')
})
