/*
 * Runs `findStoreNotice` with 1.5.0 as the current version on answers made up here, and checks
 * which of them become a notice.
 */
import { expect, it, vi } from 'vitest'
import { findStoreNotice } from './store-notice.ts'

const storeUrl = 'https://apps.microsoft.com/detail/orvelle'
const noticeOf = (feed: object) => findStoreNotice(async () => Response.json({ storeUrl, ...feed }), 'https://feed.example', '1.5.0')

it.each(['1.6.0', ' 1.6.0.0 ', '1.6.0-beta.1', '1.10.0.3'])('tells of version %j in the store', async (version) => {
  expect(await noticeOf({ version })).toEqual({ version: version.trim(), storeUrl, channel: 'store' })
})

it.each([
  ['the same version', { version: '1.5.0.0' }],
  ['an older one', { version: '1.4.9.7' }],
  ['one that begins with a letter', { version: 'v1.6.0' }],
  ['one of two numbers', { version: '1.6' }],
  ['a file to download', { version: '1.6.0.0', storeUrl: `${storeUrl}/Setup.msix` }],
])('says nothing of %s', async (_, feed) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  expect(await noticeOf(feed)).toBeUndefined()
})
