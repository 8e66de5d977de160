import { expect, test, vi } from 'vitest'
import { readHeaders, type HeaderFile } from './read-headers.ts'

test('a cancelled reading ends the walk that feeds it', async () => {
  const session = new AbortController()
  const closeFolder = vi.fn()
  async function* walk(): AsyncGenerator<HeaderFile[]> {
    try {
      for (;;) yield [{ filePath: '/nothing/here' }]
    } finally {
      closeFolder()
    }
  }
  await expect(readHeaders(walk(), session.signal, () => session.abort())).rejects.toThrow()
  await vi.waitFor(() => expect(closeFolder).toHaveBeenCalled(), 20_000)
})
