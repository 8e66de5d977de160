import { expect, it } from 'vitest'
import { firstNotice, type Notices } from './notice-order.ts'

const all: Notices = { splash: 'gone', isClosing: true, mustAcceptPrivacy: true, update: 'downloading', isShowingTips: true, hasWhatsNew: true }

it.each<[string | undefined, Partial<Notices>]>([
  ['closeRating', {}],
  ['firstLaunch', { isClosing: false }],
  [undefined, { isClosing: false, splash: 'shown' }],
  ['update', { isClosing: false, mustAcceptPrivacy: false }],
  ['tips', { isClosing: false, mustAcceptPrivacy: false, update: 'idle' }],
  ['whatsNew', { isClosing: false, mustAcceptPrivacy: false, update: 'idle', isShowingTips: false }],
  [undefined, { isClosing: false, mustAcceptPrivacy: false, update: 'idle', isShowingTips: false, splash: 'fading' }],
])('%s is first where %j', (notice, change) => {
  expect(firstNotice({ ...all, ...change })).toBe(notice)
})
