/** The browser finds the pages of the program, also where an administrator prescribes another proxy. */
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import { startBrowser } from '../main/platform/browser/browser-process.ts'
import { findBrowser } from '../main/platform/browser/find-browser.ts'

test.each([
  ['reaches the host without a proxy where ours is overruled', (url: string) => url.startsWith('/'), undefined],
  ['says so when the pages cannot be had at all', () => false, 'a policy of this computer'],
])('%s', async (_name, isLetThrough, refusal) => {
  process.env.ORVELLE_TEST = 'headless'
  let ask: () => void
  const asked = new Promise<void>((resolve) => (ask = resolve))
  const host = createServer((request, response) => {
    if (!isLetThrough(request.url ?? '')) return request.socket.destroy()
    ask()
    response.end('<p>')
  })
  await new Promise<void>((resolve) => host.listen(0, '127.0.0.1', resolve))
  const profile = await mkdtemp(path.join(tmpdir(), 'orvelle-browser-'))
  try {
    const started = startBrowser(findBrowser()!, profile, { port: (host.address() as AddressInfo).port, asked })
    if (refusal) return await expect(started).rejects.toThrow(refusal)
    const browser = await started
    // Past the proxy the host cannot refuse what else the browser wants to reach, so the browser itself must reach nothing.
    const { targetInfos } = await browser.devTools.send('Target.getTargets')
    const { targetId } = targetInfos.find(({ type }) => type === 'page')!
    const { sessionId } = await browser.devTools.send('Target.attachToTarget', { targetId, flatten: true })
    const { port } = host.address() as AddressInfo
    const expression = `fetch('http://127.0.0.1:${port}', { mode: 'no-cors' }).then(() => 'reached', () => 'refused')`
    const { result } = await browser.devTools.send('Runtime.evaluate', { expression, awaitPromise: true }, sessionId)
    expect(result.value).toBe('refused')
    browser.kill()
    await browser.ended
  } finally {
    host.close()
    host.closeAllConnections()
    await rm(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
  }
})
