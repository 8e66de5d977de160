import { expect, it } from 'vitest'
import { createHangWatch } from './hang-watch.ts'
import type { PageSession } from './page-session.ts'

it('wakes a page that only sleeps, and reports one that hangs', async () => {
  const heard: string[] = []
  let answer = () => {}
  let onlySleeps = true
  const page = {
    send: () => new Promise<void>((resolve) => (answer = resolve)),
    wake: () => void (onlySleeps && answer()),
  } as unknown as PageSession
  const check = createHangWatch(page, () => heard.push('hung'), () => heard.push('responsive'))
  const checkOften = async () => {
    for (let times = 0; times < 6; times++) {
      check()
      await Promise.resolve()
    }
  }
  await checkOften()
  expect(heard).toEqual([])
  onlySleeps = false
  await checkOften()
  expect(heard).toEqual(['hung'])
  answer()
  await Promise.resolve()
  expect(heard).toEqual(['hung', 'responsive'])
})
