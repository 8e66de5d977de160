import { expect, test } from 'vitest'
import { toolDefinitions } from '../../imaging/tools/tool-table.ts'
import { TOOLS } from './tools.ts'

test('the toolkit knows every tool of the strip by the name in its record', () => {
  const names = Object.values(TOOLS).flatMap((tool) => ('section' in tool ? tool.toolkit : []))
  expect([...toolDefinitions().keys()]).toEqual(expect.arrayContaining(names))
})
