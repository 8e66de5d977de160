/** Files that share a process still get modules that no other has used. Only libraries stay loaded. */
import { vi } from 'vitest'

vi.resetModules()
