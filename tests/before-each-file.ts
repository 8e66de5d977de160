/** Files that share a process still find the clock, the globals and the program's own modules as if they came first. */
import { vi } from 'vitest'

vi.useRealTimers()
vi.unstubAllGlobals()
vi.unstubAllEnvs()
vi.resetModules()
