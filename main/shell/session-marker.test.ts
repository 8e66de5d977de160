import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { beginSession, endSession, markSession, summarisePreviousRun } from './session-marker.ts'

const MINUTE = 60_000
let folder: string
beforeEach(() => void (folder = mkdtempSync(path.join(tmpdir(), 'orvelle-marker-'))))
afterEach(() => {
  endSession()
  vi.useRealTimers()
  rmSync(folder, { recursive: true })
})

test('a run that was cut short tells the next one how, a normal end tells nothing', () => {
  vi.useFakeTimers()
  expect(beginSession(folder)).toBeNull()
  markSession({ windows: 3 })
  markSession({ windows: 1, hung: true, phase: 'quitting' })
  vi.advanceTimersByTime(MINUTE)
  markSession({ gpuGone: true })

  expect(beginSession(folder)).toEqual({ windows_bucket: '3-4', hung_at_exit: true, session_age_bucket: '1-10m', exit_hint: 'gpu_crash' })
  endSession()
  markSession({ phase: 'running' })
  expect(beginSession(folder)).toBeNull()
})

test.each([
  [{ phase: 'quitting', rendererGone: true, gpuGone: true }, 'renderer_crash'],
  [{ phase: 'suspended' }, 'died_asleep'],
  [{ phase: 'updating', gpuGone: 'yes' }, 'update_install'],
  [{ phase: 'toString' }, 'unknown'],
  [{}, 'unknown'],
])('a marker with %j ended by %s', (stored, hint) => {
  expect(summarisePreviousRun(JSON.stringify({ startedAt: 5, updatedAt: 5, ...stored }))?.exit_hint).toBe(hint)
})

test.each([
  [{ phase: 'running' }, 'os_shutdown'],
  [{ phase: 'quitting' }, 'os_shutdown'],
  [{ phase: 'suspended' }, 'died_asleep'],
  [{ phase: 'running', rendererGone: true }, 'renderer_crash'],
])('a run with %j that the shutdown of the computer has cut short ended by %s', (stored, hint) => {
  const text = JSON.stringify({ startedAt: 5, updatedAt: 5, ...stored })
  expect(summarisePreviousRun(text, 6)?.exit_hint).toBe(hint)
  expect(summarisePreviousRun(text, 4)?.exit_hint).not.toBe('os_shutdown')
})

test.each(['', 'null', '{"startedAt":5}', '{"startedAt":5,"updatedAt":4}'])('a marker that reads %j counts as none', (text) => {
  expect(summarisePreviousRun(text)).toBeNull()
})
