import { expect, test, vi } from 'vitest'
import type { Scene } from '../messages.ts'
import { drawPicture } from './draw-picture.ts'
import type { Painter } from './volume-painter.ts'

/** Draws pictures one after the other and answers the widths of those that were shown, the last picture's only. */
async function widthsShown(msPerRow: number, isMoving: boolean): Promise<readonly number[]> {
  let now = 0
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now)
  const drawRows: Painter['drawRows'] = (_scene, _pass, _from, rows) => void (now += rows * msPerRow)
  let widths: number[] = []
  for (let picture = 0; picture < 8; picture++) {
    widths = []
    await drawPicture({
      painter: { drawRows } as Painter,
      scene: { width: 100, height: 100, quality: 0, isMoving, isMip: true, colouring: { light: null } } as Scene,
      voxelMm: 1,
      isCurrent: () => true,
      onPicture: ({ width }) => widths.push(width),
      onShare: () => {},
    })
  }
  clock.mockRestore()
  return widths
}

test('only slow graphics draw a coarse picture before the fine one when nothing is dragged', async () => {
  expect(await widthsShown(0.01, true)).toEqual([100])
  expect(await widthsShown(0.01, false)).toEqual([100])
  const slow = await widthsShown(2, false)
  expect(slow[0]).toBeLessThan(100)
  expect(slow.at(-1)).toBe(100)
})

test('draws no large part of a fine picture at one go, though rows beside the volume cost nothing', async () => {
  let [now, longest] = [0, 0]
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now)
  const drawRows: Painter['drawRows'] = (_scene, { width, height }, from, rows) => {
    const within = Math.max(0, Math.min(from + rows, height * 0.8) - Math.max(from, height * 0.2))
    const took = 1 + width * within * 6e-4
    if (width === 3840) longest = Math.max(longest, took)
    now += took
  }
  await drawPicture({
    painter: { drawRows } as Painter,
    scene: { width: 3840, height: 2160, quality: 0.2, isMoving: false, isMip: true, colouring: { light: null } } as Scene,
    voxelMm: 1, isCurrent: () => true, onPicture: () => {}, onShare: () => {},
  })
  clock.mockRestore()
  expect(longest).toBeLessThan(300)
})
