import { expect, test } from 'vitest'
import { DEFAULT_PRIMARY_TOOL, TOOL } from '../../imaging/index.ts'
import { createCellTools } from './cell-tools.ts'

test('a toggle returns to the tool from before, the magnifying glass to scrolling', () => {
  const tools = createCellTools('cell')
  const active = () => tools.activeTool.getState()
  tools.select(TOOL.length)
  tools.toggle(TOOL.pan)
  expect(active()).toBe(TOOL.pan)
  tools.toggle(TOOL.pan)
  expect(active()).toBe(TOOL.length)
  tools.select(TOOL.magnify)
  tools.select(TOOL.magnify)
  expect(active()).toBe(DEFAULT_PRIMARY_TOOL)
})

test('a panel gives the tool back that it found, however often it says that it is open', () => {
  const tools = createCellTools('cell')
  tools.select(TOOL.windowLevel)
  tools.lend(true)
  tools.select(TOOL.volumeOutline)
  tools.lend(true)
  tools.lend(false)
  expect(tools.activeTool.getState()).toBe(TOOL.windowLevel)
})
