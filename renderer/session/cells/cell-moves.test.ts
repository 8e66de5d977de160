import { expect, it } from 'vitest'
import type { Cell } from '../../viewer/index.ts'
import { spaceOf } from './cell-moves.ts'

const seriesIn = (space?: string) => ({ instances: [{ filePath: '' }, { filePath: '', frameOfReferenceUID: space }] })
const study = (key: string, ...spaces: (string | undefined)[]) => ({ key, series: spaces.map(seriesIn) })

it.each<[name: string, ReturnType<typeof study>, own: string | undefined, space: string]>([
  ['its own', study('today', 'a', 'b'), 'b', 'b'],
  ['that of its study if it names none', study('today', undefined, 'a'), undefined, 'a'],
  ['one that no other study has if none is named', study('today', undefined, ' '), ' ', 'today'],
])('measures the positions of a series in %s', (_, study, own, space) => {
  const listed = { study, series: seriesIn(own) }
  expect(spaceOf({ listed: { getState: () => listed } } as unknown as Cell)).toBe(space)
})
