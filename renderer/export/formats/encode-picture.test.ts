import { expect, it, vi } from 'vitest'
import type { PictureToEncode } from './encode-picture-worker.ts'
import { encodePicture } from './encode-picture.ts'

it('gives up a picture whose thread cannot start, and begins the next one in another thread', async () => {
  const fates = ['cannot start', 'works']
  vi.stubGlobal('Worker', class extends EventTarget {
    readonly fate = fates.shift()

    postMessage({ reply }: PictureToEncode): void {
      if (this.fate === 'works') reply.postMessage('file')
      else setTimeout(() => this.dispatchEvent(new Event('error')))
    }
  })
  const encode = () => encodePicture({ data: new Uint8ClampedArray(4) } as ImageData, { imageFormat: 'png', jpegQuality: 1 })
  expect([await encode(), await encode()]).toEqual([undefined, 'file'])
})
