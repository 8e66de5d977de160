import { installHost } from '../../tests/host-stub.ts'
import { beforeEach, expect, it } from 'vitest'
import type { HeldWork } from '#shared/windows/held-work.ts'
import { discardAndLeave, pendingLeave } from './ask-to-leave.ts'
import { followHeldWork, heldWork, holdWork, takeWorkBack } from './held-work.ts'
import { leaveStudy, leaveWindow } from './leave.ts'

let told: HeldWork[]
let done: string[]
const isAsking = () => pendingLeave.getState().leave !== null
const leave = (way: typeof leaveStudy) => way(() => void done.push('left'), () => void done.push('stayed'))

beforeEach(() => {
  told = []
  done = []
  globalThis.window ??= new EventTarget() as unknown as typeof window
  installHost({ holdWork: async (held) => void told.push(held), onAdvancedWindowWork: () => () => {} })
  heldWork.setState(heldWork.getInitialState(), true)
  return followHeldWork()
})

it('asks only as long as something would be lost', () => {
  leave(leaveStudy)
  holdWork({ exports: 1 })
  leave(leaveStudy)
  expect([isAsking(), done]).toEqual([true, ['left']])
  // The user reads how the export has ended.
  holdWork({ exports: 0 })
  expect([isAsking(), done]).toEqual([false, ['left', 'stayed']])
})

it('lets the window close once the user has agreed, unless it stays and he makes something new', () => {
  holdWork({ lengths: 2 })
  leave(leaveWindow)
  discardAndLeave()
  leave(leaveWindow)
  expect([isAsking(), done, told]).toEqual([false, ['left', 'left'], [{}, { lengths: 2 }, {}]])
  holdWork({ lengths: 3 })
  leave(leaveWindow)
  expect([isAsking(), told.at(-1)]).toEqual([true, { lengths: 3 }])
  discardAndLeave()
  takeWorkBack()
  expect(told.at(-1)).toEqual({ lengths: 3 })
})
