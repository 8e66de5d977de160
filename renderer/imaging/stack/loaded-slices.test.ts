import { cache, Enums, eventTarget, type StackViewport } from '@cornerstonejs/core'
import { beforeEach, expect, it, vi } from 'vitest'
import { UnreadableImageError } from '../decoding/unreadable-image.ts'
import { slicesToTry, showSlicesOnceLoaded } from './loaded-slices.ts'

it.each([
  ['forwards', 2, 5, [5, 6, 7, 4, 3]],
  ['backwards', 5, 2, [2, 1, 0, 3, 4]],
  ['at first', -1, 0, [0, 1, 2, 3, 4, 5, 6, 7]],
])('goes on in the direction of the move before it tries the slices on the way: %s', (_, from, to, slices) => {
  expect(slicesToTry(from, to, 8)).toEqual(slices)
})

/** The part of the toolkit's viewport that moving between slices uses. */
class Stack {
  imageIds = ['a', 'b', 'c', 'd', 'e']
  currentImageIdIndex = 0
  targetImageIdIndex = 0
  isDisabled = false
  readonly shown: string[] = []
  getRotation = () => 0
  getImageIds = () => this.imageIds
  getCurrentImageIdIndex = () => this.currentImageIdIndex
  getTargetImageIdIndex = () => this.targetImageIdIndex
  getCurrentImageId = () => this.imageIds[this.currentImageIdIndex]
  async setImageIdIndex(index: number) {
    this.currentImageIdIndex = this.targetImageIdIndex = index
    this.shown.push(this.imageIds[index]!)
    return this.imageIds[index]!
  }
}

let stack: Stack
/** Each test decides how a load ends. */
let loads: Map<string, { readonly resolve: (image: object) => void; readonly reject: (error: Error) => void }>

beforeEach(async () => {
  stack = new Stack()
  cache.purgeCache()
  loads = new Map()
  for (const imageId of stack.imageIds) {
    const promise = new Promise<object>((resolve, reject) => loads.set(imageId, { resolve, reject }))
    void cache.putImageLoadObject(imageId, { promise: promise as never }).catch(() => {})
  }
  showSlicesOnceLoaded(stack as unknown as StackViewport)
})

const settle = () => new Promise((resolve) => setTimeout(resolve))
async function arrives(imageId: string): Promise<void> {
  loads.get(imageId)!.resolve({ imageId, sizeInBytes: 1 })
  await settle()
}

it('shows each image that arrives in the order of the moves, and never an older one over a newer', async () => {
  for (const index of [1, 2, 3]) void stack.setImageIdIndex(index)
  await arrives('b')
  expect([stack.shown, stack.targetImageIdIndex]).toEqual([['b'], 3])
  await arrives('d')
  await arrives('c')
  expect([stack.shown, stack.currentImageIdIndex]).toEqual([['b', 'd'], 3])
})

it('stays at the slice that the user came back to before the next one was there', async () => {
  void stack.setImageIdIndex(1)
  void stack.setImageIdIndex(0)
  await arrives('b')
  expect([stack.shown, stack.currentImageIdIndex, stack.targetImageIdIndex]).toEqual([[], 0, 0])
})

it('goes as far as the wheel was turned, however late images arrive, and asks for none that it only passes', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const viewport = stack as unknown as StackViewport
  const asked = vi.spyOn(cache, 'getImageLoadObject')
  viewport.scroll(1)
  await vi.advanceTimersByTimeAsync(40)
  viewport.scroll(1)
  // An image that comes now belongs to the first notch, and the next one goes on from the second.
  loads.get('b')!.resolve({ imageId: 'b', sizeInBytes: 1 })
  await vi.advanceTimersByTimeAsync(20)
  viewport.scroll(1)
  expect([stack.shown, stack.targetImageIdIndex]).toEqual([['b'], 3])
  // The hand turns back before the wheel has rested.
  viewport.scroll(-2)
  await vi.advanceTimersByTimeAsync(100)
  expect([stack.shown, stack.currentImageIdIndex, stack.targetImageIdIndex]).toEqual([['b'], 1, 1])
  expect(asked.mock.calls.flat()).not.toContain('c')
  vi.useRealTimers()
})

it('goes where the wheel was turned to although an image was asked for meanwhile that the stack does not have', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  ;(stack as unknown as StackViewport).scroll(1)
  void stack.setImageIdIndex(-1)
  loads.get('b')!.resolve({ imageId: 'b', sizeInBytes: 1 })
  await vi.advanceTimersByTimeAsync(50)
  vi.useRealTimers()
  expect([stack.shown, stack.targetImageIdIndex]).toEqual([['b'], 1])
})

it('passes over an image that cannot be loaded', async () => {
  void stack.setImageIdIndex(2)
  loads.get('c')!.reject(new Error('damaged'))
  await arrives('d')
  expect(stack.shown).toEqual(['d'])
})

it('tries none of the frames that a file claims and does not hold but the first', async () => {
  stack.imageIds = ['a', 'a&frame=2', 'a&frame=3', 'a&frame=4', 'b']
  const failed: string[] = []
  const note = ({ detail }: { readonly detail: { readonly imageId: string } }) => failed.push(detail.imageId)
  eventTarget.addEventListener(Enums.Events.IMAGE_LOAD_ERROR, note as never)
  for (const imageId of stack.imageIds.slice(1, 4)) {
    void cache.putImageLoadObject(imageId, { promise: Promise.reject(new UnreadableImageError('damaged', 'short', 1)) }).catch(() => {})
  }
  void stack.setImageIdIndex(1)
  await arrives('b')
  expect([stack.shown, failed]).toEqual([['b'], ['a&frame=2']])
})

it('finds the image where it stands by now, when the stack has changed meanwhile', async () => {
  void stack.setImageIdIndex(1)
  stack.imageIds = ['x', 'y', 'a', 'b']
  await arrives('b')
  expect(stack.currentImageIdIndex).toBe(3)
})
