/**
 * Watches a volume being loaded, which can take minutes and more memory than the machine has. It ends nothing itself,
 * but reports when a load is slow or should be given up.
 */
import type { MemoryUsageSnapshot } from '#shared/windows/window-records.ts'

const SLOW_LOAD_MS = 12_000
/** The longest time without any progress. */
const LOAD_TIMEOUT_MS = 120_000
const LOAD_ABSOLUTE_MAX_MS = 1_200_000
const MEMORY_POLL_MS = 2_000

const MiB = 2 ** 20
const MEMORY_STRAIN_BYTES = 400 * MiB
/** The page may take this much memory or half of the machine's, whichever is more. */
const MEMORY_HARD_FAIL_BYTES = 2.8 * 1024 * MiB
const MEMORY_HARD_FAIL_SHARE = 0.5
/** With less free memory than this, a machine is about to stand still. */
const LEAST_FREE_BYTES = 512 * MiB
const LEAST_FREE_SHARE = 0.06
const MOST_FOR_PROGRAM_SHARE = 0.5

/** What the system and the rest of the program take beside a volume. */
const MEMORY_BESIDE_VOLUME = 1100 * MiB
/** The page holds a volume, and so do the graphics, which on small computers share the memory with it. */
const TIMES_IN_MEMORY = 2

/** Drivers that draw with the processor take no larger volume. One would show plain grey, the other crash. */
export const MOST_BYTES_WITHOUT_CARD = 2 ** 30 - 1

type HardFailReason = 'memory' | 'timeout'

/** Which share of a volume the machine has memory for. Above 1 it can hold more than that. */
export const shareThatFits = (volumeBytes: number, { systemTotal }: MemoryUsageSnapshot): number =>
  systemTotal > 0 ? Math.max(0, systemTotal - MEMORY_BESIDE_VOLUME) / (volumeBytes * TIMES_IN_MEMORY) : Infinity

/**
 * Which share of a volume that the page has loaded can be shown, for which the graphics need as much memory again. Until then the
 * rest of the program may hold more than usual, such as the volume of a window that has just closed.
 */
export function shareToShow(volumeBytes: number, { systemTotal, systemFree, appRss }: MemoryUsageSnapshot): number {
  if (!systemTotal || systemFree === undefined || appRss === undefined || appRss <= MOST_FOR_PROGRAM_SHARE * systemTotal) return Infinity
  const free = systemFree - Math.min(LEAST_FREE_BYTES, LEAST_FREE_SHARE * systemTotal)
  return Math.max(0, free + volumeBytes) / (volumeBytes * TIMES_IN_MEMORY)
}

export const isPageTooLarge = ({ rss, systemTotal }: MemoryUsageSnapshot): boolean =>
  rss >= Math.max(MEMORY_HARD_FAIL_BYTES, systemTotal > 0 ? MEMORY_HARD_FAIL_SHARE * systemTotal : 0)

/**
 * True if hardly any memory is free and the program itself takes most of it. Other programs' memory is no reason to
 * give up.
 */
export function isMachineFull({ systemTotal, systemFree, appRss }: MemoryUsageSnapshot): boolean {
  if (!systemTotal || systemFree === undefined || appRss === undefined) return false
  return systemFree < Math.min(LEAST_FREE_BYTES, LEAST_FREE_SHARE * systemTotal) && appRss > MOST_FOR_PROGRAM_SHARE * systemTotal
}

type Watched = {
  /** Aborting it ends the watch. */
  readonly signal: AbortSignal
  readonly getMemoryUsage: () => Promise<MemoryUsageSnapshot>
  readonly volumeBytes: number
  /** The load takes longer or more memory than usual. This is reported once in the life of a page. */
  readonly onSlowLoad: () => void
  /**
   * The load should be given up. Nothing is reported after this. Where memory is the reason, `share` of the volume may
   * still fit.
   */
  readonly onHardFail: (reason: HardFailReason, share?: number) => void
}

type MprStrainMonitor = { notifyProgress(): void; dispose(): void }

let hasWarned = false

/** Watches the load of a volume for all windows that show one, not for MPR alone. */
export function createMprStrainMonitor({ signal, getMemoryUsage, volumeBytes, onSlowLoad, onHardFail }: Watched): MprStrainMonitor {
  const end = new AbortController()
  const ended = AbortSignal.any([signal, end.signal])
  const timers: ReturnType<typeof setTimeout>[] = []
  ended.addEventListener('abort', () => timers.forEach(clearTimeout))

  const warn = () => {
    if (ended.aborted || hasWarned) return
    hasWarned = true
    onSlowLoad()
  }
  const fail = (reason: HardFailReason, share?: number) => {
    if (ended.aborted) return
    end.abort()
    onHardFail(reason, share)
  }
  let startRss: number | undefined
  const readMemory = async () => {
    const memory = await getMemoryUsage().catch(() => undefined)
    if (!memory || ended.aborted) return
    // Memory that the page had before the load began is not counted against it.
    const isFirst = startRss === undefined
    startRss ??= memory.rss
    const share = shareThatFits(volumeBytes, memory)
    if (share < 1) fail('memory', share)
    else if (isMachineFull(memory) || (!isFirst && isPageTooLarge(memory))) fail('memory', 0.5)
    else if (memory.rss - startRss >= MEMORY_STRAIN_BYTES) warn()
  }
  const timeOut = () => fail('timeout')

  void readMemory()
  let idle = setTimeout(timeOut, LOAD_TIMEOUT_MS)
  timers.push(idle, setTimeout(warn, SLOW_LOAD_MS), setTimeout(timeOut, LOAD_ABSOLUTE_MAX_MS), setInterval(readMemory, MEMORY_POLL_MS))
  return {
    notifyProgress() {
      if (ended.aborted) return
      clearTimeout(idle)
      timers[0] = idle = setTimeout(timeOut, LOAD_TIMEOUT_MS)
    },
    dispose: () => end.abort(),
  }
}
