/*
 * Sends requests through `answerRequest` and checks which of them reach a handler. One mock stands
 * behind all the channels and is never reset, so the refused requests come first and must leave
 * its count at zero before the accepted ones are counted.
 */
import { expect, it, vi } from 'vitest'
import type { RequestChannel } from '#bridge/channels.ts'
import { answerRequest, handle } from './requests.ts'

const handler = vi.fn()
const channels: readonly RequestChannel[] = [
  'library:record', 'fs:readFile', 'fs:grantDroppedPaths', 'viewer:openMprWindow', 'volumeMeasure:apply', 'volumeMeasure:keepUnsaved', 'export:writeFrame',
]
handle(Object.fromEntries(channels.map((channel) => [channel, handler])))
const ask = (channel: string, ...args: unknown[]) => answerRequest({ id: 1, send: () => {} }, 1, channel, args)

/**
 * Lists nested 100,000 deep. A check that recursed would overflow the stack instead of throwing
 * REQUEST_TOO_LARGE.
 */
const nested = JSON.parse(`${'['.repeat(100_000)}${']'.repeat(100_000)}`) as unknown

it.each<[string, string, unknown]>([
  ['a path of 20,000 parts', 'fs:readFile', '/a'.repeat(20_000)],
  ['a name of 60 MB', 'library:record', { sourceType: 'folder', sourcePath: '/a', displayName: 'x'.repeat(60_000_000) }],
  ['endless lists', 'library:record', Array.from({ length: 20_001 }, () => 1)],
  ['lists without bottom', 'fs:readFile', nested],
  ['bytes where a path should be', 'fs:readFile', Buffer.from('/etc/passwd')],
])('no handler meets %s', async (_, channel, argument) => {
  await expect(ask(channel, argument)).rejects.toThrow('REQUEST_TOO_LARGE')
  expect(handler).not.toHaveBeenCalled()
})

it('lets through what pages have to send', async () => {
  const instance = { filePath: '/study/IM1', imagePositionPatient: [1, 2, 3], patientName: 'x'.repeat(10_000) }
  // The shared instance is counted at each occurrence: 1 + 1 + 10,001 + 10,001 × (3 + 3) = 70,009
  // values.
  await ask('viewer:openMprWindow', { instances: Array.from({ length: 10_001 }, () => instance) })
  await ask('fs:grantDroppedPaths', Array.from({ length: 100_000 }, () => '/study/IM1'))
  const lesion = { outlines: [{ outer: Array.from({ length: 500_000 }, () => [1, 2]) }] }
  await ask('volumeMeasure:apply', '1.2', { records: [lesion] })
  await ask('volumeMeasure:keepUnsaved', '1.2', { kept: [lesion], ended: [] })
  // Bytes pass only on a channel whose limits allow them; `fs:readFile` refuses them above.
  await ask('export:writeFrame', { sessionId: 'x', data: new Uint8Array(1) })
  expect(handler).toHaveBeenCalledTimes(5)
})
