import { afterEach, expect, test, vi } from 'vitest'
import { endAll } from './end-all.ts'

afterEach(() => void vi.unstubAllGlobals())

test('an end that fails is reported and keeps no other from its work', () => {
  const report = vi.fn()
  vi.stubGlobal('reportError', report)
  const [fault, last] = [new Error('still drawing'), vi.fn()]
  const fail = () => {
    throw fault
  }
  endAll([fail, last])()
  expect(last).toHaveBeenCalledOnce()
  expect(report).toHaveBeenCalledWith(fault)
})
