/** The size and position of a window on the screen. */
import { setTimeout as delay } from 'node:timers/promises'
import type Protocol from 'devtools-protocol'
import type { WindowOptions, WorkArea } from '../../core/desktop.ts'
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

/** Room for the frame that some systems draw around a window. They neither count it in the window's size nor tell how large it is. */
const FRAME_TOP = 40
const FRAME_EDGE = 5

const withinFrame = ({ x, y, width, height }: WorkArea): WorkArea => ({
  x: x + FRAME_EDGE, y: y + FRAME_TOP, width: width - 2 * FRAME_EDGE, height: height - FRAME_TOP - FRAME_EDGE,
})

const UNLIMITED: WorkArea = { x: 0, y: 0, width: Infinity, height: Infinity }

type Screen = WorkArea & { readonly isFrameCounted: boolean }
const SCREEN = `({
  x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight,
  isFrameCounted: innerHeight > 0 && outerHeight > innerHeight,
})`

/** The part of the screen that bars, docks and a window's own frame leave free. */
export async function workAreaOf(page: PageSession): Promise<WorkArea> {
  const { isFrameCounted, ...area } = (await page.evaluate(SCREEN)) as Screen
  return isFrameCounted ? area : withinFrame(area)
}

/** The size and position with which a window opens. One that is too large for its screen fills it. */
export function openingBounds({ width, height, position }: Pick<WindowOptions, 'width' | 'height' | 'position'>, area: WorkArea): Protocol.Browser.Bounds {
  const size = { width: Math.min(width, area.width), height: Math.min(height, area.height) }
  const isTooLarge = size.width < width || size.height < height
  const corner = isTooLarge ? area : position
  return { ...size, ...(corner && { left: corner.x, top: corner.y }) }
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
    const { windowId, bounds: { windowState, left = 0, width = 0, height = 0 } } = await systemWindow()
    if (windowState !== 'normal') return
    const area = await workAreaOf(page)
    const larger = sizeToGrowTo({ width, height }, { width: options.minWidth, height: options.minHeight }, area)
    if (!larger) return
    // In the right half of a small screen the window would grow over the edge, and take its button for closing along. Otherwise it keeps its
    // place: the user may just have moved it on, even to another screen.
    const furthest = area.x + area.width - larger.width
    await setBounds(windowId, left > furthest ? { ...larger, left: furthest } : larger)
  }

  return {
    async apply() {
      const { windowId } = await systemWindow()
      // A place was chosen to fit its screen, and the window may have opened on another. A page that is being replaced by the next cannot
      // tell its screen.
      const area = options.position ? UNLIMITED : await workAreaOf(page).catch(() => UNLIMITED)
      const bounds = openingBounds(options, area)
      await setBounds(windowId, bounds)
      // Windows scales what comes from a screen of another scale.
      if (options.position) await setBounds(windowId, bounds)
      if (options.maximised) await setBounds(windowId, { windowState: 'maximized' })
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
