/** A small file that exists while the program runs. A run that finds one learns how the run before it ended. */
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { DurationBucket, ExitHint, PreviousRunSummary, SessionAgeBucket, WindowsBucket } from '#shared/windows/window-records.ts'
import { OWN_FILE } from '../core/user-data-folder.ts'

const SESSION_MARKER_FILE = 'session-marker.json'
const SESSION_HEARTBEAT_MS = 5 * 60_000

const SESSION_PHASES = ['running', 'suspended', 'close_clicked', 'quitting', 'os_shutdown', 'updating'] as const
type SessionPhase = (typeof SESSION_PHASES)[number]

type Marker = {
  readonly startedAt: number
  readonly updatedAt: number
  /** The most main windows that were open at once. */
  readonly peakWindows: number
  readonly hung: boolean
  readonly phase: SessionPhase
  readonly rendererGone: boolean
  readonly gpuGone: boolean
}

type SessionChange = Partial<Pick<Marker, 'hung' | 'phase'>> & {
  readonly windows?: number
  /** Once set, a loss stays in the marker for the rest of the run. */
  readonly rendererGone?: true
  readonly gpuGone?: true
}

export function windowsBucket(count: number): WindowsBucket {
  if (count >= 5) return '5+'
  if (count >= 3) return '3-4'
  return count === 2 ? '2' : '1'
}

export function msBucket(ms: number): DurationBucket {
  if (ms >= 30_000) return '30s+'
  if (ms >= 10_000) return '10-30s'
  if (ms >= 3000) return '3-10s'
  return ms >= 1000 ? '1-3s' : '<1s'
}

function sessionAgeBucket(ms: number): SessionAgeBucket {
  if (ms >= 3_600_000) return '1h+'
  if (ms >= 600_000) return '10-60m'
  return ms >= 60_000 ? '1-10m' : '<1m'
}

const HINT_BY_PHASE: Readonly<Record<SessionPhase, ExitHint>> = {
  running: 'died_running',
  suspended: 'died_asleep',
  close_clicked: 'close_hang',
  quitting: 'close_hang',
  os_shutdown: 'os_shutdown',
  updating: 'update_install',
}

function deriveExitHint({ phase, rendererGone, gpuGone }: { phase?: unknown; rendererGone?: unknown; gpuGone?: unknown }): ExitHint {
  if (rendererGone === true) return 'renderer_crash'
  if (gpuGone === true) return 'gpu_crash'
  return SESSION_PHASES.includes(phase as SessionPhase) ? HINT_BY_PHASE[phase as SessionPhase] : 'unknown'
}

/** A run that the computer's own shutdown has cut short did not crash. */
const ENDED_BY_SHUTDOWN: readonly ExitHint[] = ['died_running', 'close_hang']

export function summarisePreviousRun(text: string, systemStartedAt = 0): PreviousRunSummary | null {
  let stored: Partial<Record<keyof Marker, unknown>> | null
  try {
    stored = JSON.parse(text)
  } catch {
    return null
  }
  const { startedAt, updatedAt, peakWindows, hung } = stored ?? {}
  if (typeof startedAt !== 'number' || typeof updatedAt !== 'number' || updatedAt < startedAt) return null
  const hint = deriveExitHint(stored ?? {})
  return {
    windows_bucket: windowsBucket(typeof peakWindows === 'number' ? peakWindows : 1),
    hung_at_exit: hung === true,
    session_age_bucket: sessionAgeBucket(updatedAt - startedAt),
    exit_hint: updatedAt < systemStartedAt && ENDED_BY_SHUTDOWN.includes(hint) ? 'os_shutdown' : hint,
  }
}

/** A marker that cannot be read or written only means that the next run knows less, so its errors are ignored. */
function quietly<T>(work: () => T): T | undefined {
  try {
    return work()
  } catch {
    return undefined
  }
}

let file: string | undefined
let marker: Marker | undefined
let heartbeat: NodeJS.Timeout | undefined

/**
 * Answers how the run before this one ended, or null when it ended normally. `systemStartedAt` is for systems that announce no
 * shutdown.
 */
export function beginSession(userData: string, systemStartedAt?: number): PreviousRunSummary | null {
  file = path.join(userData, SESSION_MARKER_FILE)
  const previous = quietly(() => summarisePreviousRun(readFileSync(file!, 'utf8'), systemStartedAt)) ?? null
  const now = Date.now()
  marker = { startedAt: now, updatedAt: now, peakWindows: 0, hung: false, phase: 'running', rendererGone: false, gpuGone: false }
  markSession({})
  clearInterval(heartbeat)
  heartbeat = setInterval(() => markSession({}), SESSION_HEARTBEAT_MS).unref()
  return previous
}

/** Notes a change in the file that marks a running program. Before the start and after the end it does nothing. */
export function markSession({ windows = 0, ...change }: SessionChange): void {
  if (!marker) return
  marker = { ...marker, ...change, peakWindows: Math.max(marker.peakWindows, windows), updatedAt: Date.now() }
  quietly(() => writeFileSync(file!, JSON.stringify(marker), OWN_FILE))
}

/** Removes the file that marks a running program. If it is still there at the next start, the program was cut short. */
export function endSession(): void {
  clearInterval(heartbeat)
  marker = undefined
  if (file) quietly(() => rmSync(file!, { force: true }))
}
