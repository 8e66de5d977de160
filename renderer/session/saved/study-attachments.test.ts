import { image, installHost, returnToWindow, sendPartial } from '../../../tests/host-stub.ts'
import { beforeEach, expect, it, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import { openFolderPath } from '../open/open-sources.ts'
import { followScan, scanSessionApi } from '../source/scan-session.ts'
import { followAttachments } from './study-attachments.ts'

const asked: string[] = []
const store = createStore<ReadonlyMap<string, readonly string[]>>(() => new Map())
const keyObject = (n: number) => image('key', n, { kind: 'keyObject', modality: 'KO', hasPixelData: false })

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'requestIdleCallback'] })
  vi.stubGlobal('requestIdleCallback', (run: () => void) => setTimeout(run, 1))
  asked.length = 0
  installHost()
  const stops = [
    followScan(),
    followAttachments({
      store,
      limit: 2,
      filesOf: ({ keyObjects }) => keyObjects,
      async read({ filePath: path }) {
        asked.push(path)
        if (path.endsWith('/1')) throw new Error('unreadable')
        return path
      },
    }),
  ]
  return () => {
    for (const stop of stops) stop()
    vi.useRealTimers()
  }
})

async function open(...files: Parameters<typeof sendPartial>[0]): Promise<void> {
  void openFolderPath('/exam')
  await vi.advanceTimersByTimeAsync(1)
  sendPartial(files)
}

it('reads what belongs to a study once its first image is on screen, as far as there is room', async () => {
  await open(image('1'), keyObject(1), keyObject(2), keyObject(3))
  await vi.advanceTimersByTimeAsync(5_000)
  expect(asked).toEqual([])
  scanSessionApi.noteFirstImage()
  await vi.advanceTimersByTimeAsync(5)
  expect([asked, store.getState().get('study')]).toEqual([['/exam/key/1', '/exam/key/2'], ['/exam/key/2']])
  sendPartial([image('1', 2), keyObject(4)], { isDelta: true })
  await vi.advanceTimersByTimeAsync(5)
  expect(asked.length).toBe(2)
  await open(image('1'))
  expect(store.getState().size).toBe(0)
})

it('reads the same files whichever was found first, and none of them twice', async () => {
  await open(image('1'), keyObject(4), keyObject(3))
  scanSessionApi.noteFirstImage()
  await vi.advanceTimersByTimeAsync(5)
  sendPartial([keyObject(2)], { isDelta: true })
  await vi.advanceTimersByTimeAsync(5)
  expect([asked, store.getState().get('study')]).toEqual([['/exam/key/3', '/exam/key/4', '/exam/key/2'], ['/exam/key/2', '/exam/key/3']])
})

it('reads a file again once its header has told another series than the directory of the disc', async () => {
  await open(image('1'), keyObject(1))
  scanSessionApi.noteFirstImage()
  await vi.advanceTimersByTimeAsync(5)
  sendPartial([{ ...keyObject(1), seriesInstanceUID: 'true' }], { isDelta: true })
  await vi.advanceTimersByTimeAsync(5)
  expect(asked).toEqual(['/exam/key/1', '/exam/key/1'])
})

it('reads what said nothing once more when the user comes back to the window, since the files may be there again', async () => {
  await open(image('1'), keyObject(1), keyObject(2))
  scanSessionApi.noteFirstImage()
  await vi.advanceTimersByTimeAsync(5)
  returnToWindow()
  await vi.advanceTimersByTimeAsync(5)
  expect(asked).toEqual(['/exam/key/1', '/exam/key/2', '/exam/key/1'])
})

it('does not wait for images where there are none', async () => {
  await open(keyObject(2))
  await vi.advanceTimersByTimeAsync(500)
  expect(asked).toEqual(['/exam/key/2'])
})
