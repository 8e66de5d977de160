import type { Page } from 'playwright-core'

/** Answers a function that waits for the picture of the next copy. No page may read the clipboard, so it is taken on its way there. */
export async function nextCopy(page: Page): Promise<() => Promise<Buffer>> {
  const next = await page.evaluateHandle(() => {
    const { clipboard } = navigator
    const write = clipboard.write.bind(clipboard)
    const copied = new Promise<string>((resolve) => {
      clipboard.write = async ([item]) => {
        const bytes = new Uint8Array(await (await item!.getType('image/png')).arrayBuffer())
        resolve(btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join('')))
        clipboard.write = write
        await write([item!])
      }
    })
    return { copied }
  })
  return async () => Buffer.from(await next.evaluate(({ copied }) => copied), 'base64')
}
