import type { JSHandle, Page } from 'playwright-core'

/** A canvas with a picture that the program has saved or copied. */
export const canvasWith = (page: Page, picture: Buffer): Promise<JSHandle<HTMLCanvasElement>> =>
  page.evaluateHandle(async (base64) => {
    const bitmap = await createImageBitmap(new Blob([Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0))]))
    const canvas = Object.assign(document.createElement('canvas'), { width: bitmap.width, height: bitmap.height })
    canvas.getContext('2d')!.drawImage(bitmap, 0, 0)
    return canvas
  }, picture.toString('base64'))
