import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { expect, it, vi } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { connectToHost } from '#bridge/host-connection.ts'
import { acceptPage, answer } from './page-connection.ts'

it('loses nothing and does nothing twice when the browser cuts the connection, as it does when the computer goes to sleep', async () => {
  let tries = 0
  // The first connection already fails, as in a window that was just opening.
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1', verifyClient: () => ++tries > 1 })
  await once(server, 'listening')
  const asked: unknown[] = []
  const host = acceptPage((from, message) => {
    if (message.kind !== 'request') return
    asked.push(message.args[0])
    void answer(from, message.id, async () => message.args[0])
    from.send({ kind: 'event', channel: 'library:localDataCleared', payload: message.args[0] })
  })
  server.on('connection', host.resume)
  vi.stubGlobal('location', { host: `127.0.0.1:${(server.address() as AddressInfo).port}` })
  vi.stubGlobal('WebSocket', function connect(address: string) {
    return new WebSocket(address).on('error', () => {})
  })
  vi.stubGlobal('addEventListener', () => {})

  const page = connectToHost('secret')
  const told: unknown[] = []
  page.subscribe('library:localDataCleared', (payload) => told.push(payload))
  const names = Array.from({ length: 90 }, (_, index) => `${index}`)
  const answers = names.map(async (name, index) => {
    await new Promise((resolve) => setTimeout(resolve, index * 5))
    if (index % 30 === 9) for (const socket of server.clients) socket.terminate()
    return page.request('volumeMeasure:load', name)
  })
  expect(await Promise.all(answers)).toEqual(names)
  await vi.waitFor(() => expect(told).toEqual(names))
  expect(asked).toEqual(names)
  server.close()
})
