/** The size and position of a window on the screen. */
import { setTimeout as delay } from 'node:timers/promises'
import type Protocol from 'devtools-protocol'
import type { WindowOptions } from '../../core/desktop.ts'
import type { DevTools } from '../browser/devtools-pipe.ts'
import type { PageSession, Target } from './page-session.ts'

/** Long enough for the user to let go of the window's edge. */
const RESIZE_SETTLES_MS = 250
const MOST_RESTORING_MS = 1000

type Size = { readonly width: number; readonly height: number }

type WindowBounds = {
  /** Gives the window the size and position that it opens with. */
  apply(): Promise<void>
  /** Call when the user has resized the window, which grows again if it has become too small. */
  resized(): void
  /** Settles once the window is not minimised, or after a second. */
  shown(): Promise<void>
  end(): void
}

/** Undefined when the window is large enough. A screen that shows everything at twice its size may be smaller than the minimum. */
export function sizeToGrowTo(size: Size, minimum: Size, screen: Size): Size | undefined {
  const width = Math.max(size.width, Math.min(minimum.width, screen.width))
  const height = Math.max(size.height, Math.min(minimum.height, screen.height))
  return width > size.width || height > size.height ? { width, height } : undefined
}

export function createWindowBounds(devTools: DevTools, { targetId }: Target, page: PageSession, options: WindowOptions): WindowBounds {
  let timer: NodeJS.Timeout | undefined
  const systemWindow = () => devTools.send('Browser.getWindowForTarget', { targetId })
  const setBounds = (windowId: number, bounds: Protocol.Browser.Bounds) => devTools.send('Browser.setWindowBounds', { windowId, bounds })

  /** The browser cannot be told a minimum size beforehand. */
  async function keepMinimumSize(): Promise<void> {
    const { windowId, bounds: { windowState, width = 0, height = 0 } } = await systemWindow()
    if (windowState !== 'normal') return
    const screen = (await page.evaluate('({ width: screen.availWidth, height: screen.availHeight })')) as Size
    const larger = sizeToGrowTo({ width, height }, { width: options.minWidth, height: options.minHeight }, screen)
    if (larger) await setBounds(windowId, larger)
  }

  return {
    async apply() {
      const { width, height, position, maximised } = options
      const { windowId } = await systemWindow()
      await setBounds(windowId, { width, height, ...(position && { left: position.x, top: position.y }) })
      if (maximised) await setBounds(windowId, { windowState: 'maximized' })
    },
    resized() {
      clearTimeout(timer)
      timer = setTimeout(() => void keepMinimumSize().catch(() => {}), RESIZE_SETTLES_MS)
    },
    async shown() {
      const isMinimised = async () => (await systemWindow()).bounds.windowState === 'minimized'
      for (const end = Date.now() + MOST_RESTORING_MS; Date.now() < end && (await isMinimised()); ) await delay(20)
    },
    end: () => clearTimeout(timer),
  }
}
