import { expect, it } from 'vitest'
import { isSmallCell } from './small-cell.ts'

it('stays as it is while the size of the cell trembles at the border', () => {
  const sizes = [[900, 700], [699, 700], [720, 700], [741, 700], [741, 479], [741, 500], [741, 521]] as const
  let isSmall = false
  expect(sizes.map(([width, height]) => (isSmall = isSmallCell(isSmall, { width, height })))).toEqual([
    false, true, true, false, true, true, false,
  ])
})
