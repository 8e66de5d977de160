import { expect, it } from 'vitest'
import { afterUpdateEvent, IDLE, shownOf, type UpdateEvent, type UpdateState } from './update-state.ts'

const offered: UpdateEvent = { type: 'offered', notice: { version: '2.0.0' } }
const started: UpdateEvent = { type: 'downloadStarted' }
const progress = (percent: number): UpdateEvent => ({ type: 'progress', percent })
const failed: UpdateEvent = { type: 'failed', code: 'checksum' }
const refused: UpdateEvent = { type: 'refused', code: 'other', canRetryDownload: false }
const store = { version: '2.0.0', channel: 'store', storeUrl: 'https://apps.microsoft.com/detail/x' } as const

it.each<[string, UpdateEvent[], UpdateState]>([
  ['an offer', [offered], { kind: 'available', version: '2.0.0' }],
  ['a version in the shop', [{ type: 'offered', notice: store }], { kind: 'storeAvailable', version: '2.0.0', storeUrl: store.storeUrl }],
  ['a download', [offered, started, progress(37.5)], { kind: 'downloading', version: '2.0.0', percent: 37.5 }],
  ['a download that another window began', [progress(5)], { kind: 'downloading', version: '…', percent: 5 }],
  ['a damaged download', [offered, started, failed], { kind: 'error', code: 'checksum', canRetryDownload: true, version: '2.0.0' }],
  ['the next try', [offered, started, failed, started], { kind: 'downloading', version: '2.0.0', percent: 0 }],
  ['a failed check', [failed], { kind: 'error', code: 'checksum', canRetryDownload: false }],
  ['a download that the host refuses', [offered, started, refused], { kind: 'error', code: 'other', canRetryDownload: false, version: '2.0.0' }],
  ['the reason over the refusal that follows it', [offered, started, failed, refused], { kind: 'error', code: 'checksum', canRetryDownload: true, version: '2.0.0' }],
  ['what has arrived', [offered, started, { type: 'downloaded', version: '2.0.0' }], { kind: 'ready', version: '2.0.0' }],
  ['a download, although it is offered once more', [offered, started, offered], { kind: 'downloading', version: '2.0.0', percent: 0 }],
  ['what has arrived, although it is offered once more', [offered, started, { type: 'downloaded', version: '2.0.0' }, offered], { kind: 'ready', version: '2.0.0' }],
  ['nothing of a download that is put away', [offered, started, { type: 'dismissed' }, progress(50)], IDLE],
  ['what became of it', [offered, started, { type: 'dismissed' }, progress(50), failed], { kind: 'error', code: 'checksum', canRetryDownload: true, version: '2.0.0' }],
  ['nothing once it is dismissed', [offered, { type: 'dismissed' }, started], IDLE],
])('shows %s', (_, events, state) => {
  expect(shownOf(events.reduce(afterUpdateEvent, IDLE))).toEqual(state)
})
