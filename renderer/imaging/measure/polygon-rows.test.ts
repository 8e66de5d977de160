import { expect, test } from 'vitest'
import { forEachRow, type GridPoint } from './polygon-rows.ts'

const SIZE = [8, 6] as const

function drawn(polygon: readonly GridPoint[]): readonly string[] {
  const rows = Array.from({ length: SIZE[1] }, () => '.'.repeat(SIZE[0]).split(''))
  forEachRow(polygon, SIZE, (row, first, last) => rows[row]!.fill('#', first, last + 1))
  return rows.map((row) => row.join(''))
}

const square = (from: number, to: number): GridPoint[] => [[from, from], [to, from], [to, to], [from, to]]

test.each<[string, readonly GridPoint[], readonly string[]]>([
  ['a square between the centres', square(0.5, 3.5), ['........', '.###....', '.###....', '.###....', '........', '........']],
  ['one that lies partly outside', square(-5, 1.2), ['##......', '##......', '........', '........', '........', '........']],
  ['one without a centre in it', square(1.2, 1.8), Array.from({ length: 6 }, () => '........')],
  ['a horseshoe', [[0.5, 0.5], [6.5, 0.5], [6.5, 4.5], [4.5, 4.5], [4.5, 2.5], [2.5, 2.5], [2.5, 4.5], [0.5, 4.5]],
    ['........', '.######.', '.######.', '.##..##.', '.##..##.', '........']],
  ['a leaning line', [[-0.7, -0.5], [0.2, -0.5], [5.2, 4.5], [4.3, 4.5]], ['#.......', '.#......', '..#.....', '...#....', '....#...', '........']],
])('fills %s', (_, polygon, rows) => {
  expect(drawn(polygon)).toEqual(rows)
})
