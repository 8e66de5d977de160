/**
 * What becomes of the pictures when the machine takes the page's graphics contexts away. A context that comes back
 * is empty and the toolkit draws only black on it, so the engine is always built anew: the cells hear of it and
 * load again, which the caches make quick.
 */
import { Enums, eventTarget } from '@cornerstonejs/core'
import { releaseAllTrackedImageIds } from '../files/image-ids.ts'
import { destroyViewportToolGroup } from '../tools/tool-groups.ts'
import { destroyRenderingEngine, enabledViewportIds, hasLostContext } from '../stack/viewports.ts'

/** Sent on the window when the shared engine had to be given up: whoever shows images builds them again. */
export const WEBGL_RECOVERY_RESET_EVENT = 'orvelle:webgl-recovery-reset'
/** Sent on the window when building anew has not helped: the user is told and may reload the page. */
export const WEBGL_RECOVERY_FAILED_EVENT = 'orvelle:webgl-recovery-failed'

/** How long a lost context may stay lost before new ones are made; also the time between attempts. */
const RESTORE_TIMEOUT_MS = 400
/** How long a machine may take to start its graphics process again. */
const NO_CONTEXT_LIMIT_MS = 15_000
/** As many resets within the window mean that new contexts are lost as well. */
const MAX_HARD_RESETS = 8
const HARD_RESET_WINDOW_MS = 60_000

/** The resets that still count, this one included; nothing when there were too many. */
function countReset(earlier: readonly number[], now: number): readonly number[] | undefined {
  const recent = earlier.filter((time) => now - time <= HARD_RESET_WINDOW_MS)
  return recent.length < MAX_HARD_RESETS ? [...recent, now] : undefined
}

/** While the graphics process starts again there are no contexts to be had. */
function canDraw(): boolean {
  const context = document.createElement('canvas').getContext('webgl2')
  const works = context !== null && !context.isContextLost()
  context?.getExtension('WEBGL_lose_context')?.loseContext()
  return works
}

function destroyStackRendering(viewportIds: readonly string[]): void {
  for (const viewportId of viewportIds) destroyViewportToolGroup(viewportId)
  destroyRenderingEngine()
}

/** Calls back after each reset. Answers the function that ends it. */
export function followRecovery(onReset: () => void): () => void {
  window.addEventListener(WEBGL_RECOVERY_RESET_EVENT, onReset)
  return () => window.removeEventListener(WEBGL_RECOVERY_RESET_EVENT, onReset)
}

/** Answers the function that ends it. */
export function installWebglRecovery(log: (message: string) => void): () => void {
  let resets: readonly number[] = []
  let lostAt = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  const giveUp = () => {
    log('graphics contexts keep getting lost; giving up')
    window.dispatchEvent(new Event(WEBGL_RECOVERY_FAILED_EVENT))
  }
  const rebuild = () => {
    if (timer === undefined) return
    clearTimeout(timer)
    timer = undefined
    if (!canDraw()) {
      if (Date.now() - lostAt > NO_CONTEXT_LIMIT_MS) giveUp()
      else timer = setTimeout(rebuild, RESTORE_TIMEOUT_MS)
      return
    }
    const counted = countReset(resets, Date.now())
    if (!counted) return giveUp()
    resets = counted
    log('building the rendering engine anew')
    destroyStackRendering(enabledViewportIds())
    window.dispatchEvent(new Event(WEBGL_RECOVERY_RESET_EVENT))
  }
  const onLost = (event: Event) => {
    // An engine that was given up on purpose loses its contexts too, by then without a trace in the toolkit.
    const { renderingEngineId } = (event as CustomEvent<{ renderingEngineId: string }>).detail
    if (timer !== undefined || !hasLostContext(renderingEngineId)) return
    log('graphics context lost')
    lostAt = Date.now()
    timer = setTimeout(rebuild, RESTORE_TIMEOUT_MS)
  }

  eventTarget.addEventListener(Enums.Events.WEBGL_CONTEXT_LOST, onLost)
  eventTarget.addEventListener(Enums.Events.WEBGL_CONTEXT_RESTORED, rebuild)
  return () => {
    clearTimeout(timer)
    eventTarget.removeEventListener(Enums.Events.WEBGL_CONTEXT_LOST, onLost)
    eventTarget.removeEventListener(Enums.Events.WEBGL_CONTEXT_RESTORED, rebuild)
  }
}

/** Takes the stack viewports down and gives their memory back, before an advanced window opens. */
export function suspendStackRendering(viewportIds: readonly string[]): void {
  destroyStackRendering(viewportIds)
  releaseAllTrackedImageIds()
}
