/** Answers what pages ask of the computer: memory figures, the clipboard, links to open in the user's browser. */
import { freemem, totalmem } from 'node:os'
import type { ClipboardReply } from '#bridge/channels.ts'
import { isAllowedExternalUrl } from '#shared/settings/external-links.ts'
import type { MemoryUsageSnapshot, PreviousRunSummary } from '#shared/windows/window-records.ts'
import type { Desktop, DesktopWindow } from '../core/desktop.ts'
import { askingPage, handle } from '../core/requests.ts'
import { getWindowOfPage } from '../core/window-registry.ts'

/** Far more than any image that a page copies. */
const MAX_CLIPBOARD_IMAGE_BYTES = 256 * 1024 * 1024
const PNG_SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])

export async function memorySnapshot(desktop: Desktop, window: DesktopWindow | undefined): Promise<MemoryUsageSnapshot> {
  const host = process.memoryUsage()
  const systemTotal = totalmem()
  const [processId, processes] = await Promise.all([window?.processId(), desktop.processMemory()]).catch(() => [undefined, undefined])
  const page = processId === undefined ? undefined : processes?.get(processId)
  if (!page || !processes) return { rss: host.rss, heapUsed: host.heapUsed, systemTotal }
  const appRss = [...processes.values()].reduce((sum, { rss }) => sum + rss, host.rss)
  // macOS keeps files in nearly all memory that programs leave, and would count this as taken.
  const free = process.platform === 'darwin' ? {} : { systemFree: freemem() }
  return { rss: page.rss, heapUsed: page.private || page.rss, systemTotal, ...free, appRss }
}

export async function writeClipboardImage(desktop: Desktop, window: DesktopWindow, png: unknown): Promise<ClipboardReply> {
  if (!(png instanceof Uint8Array) || png.length === 0) return { ok: false, error: 'empty' }
  if (png.length > MAX_CLIPBOARD_IMAGE_BYTES || !PNG_SIGNATURE.equals(png.subarray(0, PNG_SIGNATURE.length))) {
    return { ok: false, error: 'decode' }
  }
  const isWhole = desktop.writeImageToClipboard(window, png)
  return isWhole.then((whole) => (whole ? { ok: true } : { ok: false, error: 'decode' }), () => ({ ok: false, error: 'write' }))
}

/** Also called when a page tries to go to another address. */
export async function openExternalLink(desktop: Desktop, address: unknown): Promise<boolean> {
  return isAllowedExternalUrl(address) && (await desktop.openExternal(address).catch(() => false))
}

export function registerSystemRequests(desktop: Desktop, previousRun: PreviousRunSummary | null) {
  let tellsOfGpuCrash = previousRun?.exit_hint === 'gpu_crash'
  return handle({
    'system:memoryUsage': () => memorySnapshot(desktop, getWindowOfPage(askingPage().id)),
    'clipboard:writeImage': (png) => {
      const window = getWindowOfPage(askingPage().id)
      return window ? writeClipboardImage(desktop, window, png) : { ok: false, error: 'write' }
    },
    'app:hadPreviousGpuCrash': () => {
      const answer = tellsOfGpuCrash
      tellsOfGpuCrash = false
      return answer
    },
    'shell:openExternal': (address) => openExternalLink(desktop, address),
  })
}
