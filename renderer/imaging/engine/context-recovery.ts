/**
 * Brings the pictures back when the machine has taken the page's graphics contexts away. A context that returns is
 * empty and the toolkit draws only black on it, so the engine is always built anew. The cells are told and load again,
 * which the caches make quick.
 */
import { Enums, eventTarget } from '@cornerstonejs/core'
import { releaseAllTrackedImageIds } from '../files/image-ids.ts'
import { destroyViewportToolGroup } from '../tools/tool-groups.ts'
import { NoGraphicsError } from './no-graphics-error.ts'
import { destroyRenderingEngine, enabledViewportIds, hasLostContext } from '../stack/viewports.ts'

/** Sent on the window when the shared engine has been given up. Whoever shows images then builds them again. */
export const WEBGL_RECOVERY_RESET_EVENT = 'orvelle:webgl-recovery-reset'
/** Sent on the window when building the engine anew has not helped. The user is told and may reload the page. */
export const WEBGL_RECOVERY_FAILED_EVENT = 'orvelle:webgl-recovery-failed'

/** How long to wait for a lost context before new ones are made, and how long between attempts. */
const RESTORE_TIMEOUT_MS = 400
/** How long a machine may take to start its graphics process again. */
const NO_CONTEXT_LIMIT_MS = 15_000
/** This many resets within the period mean that new contexts get lost as well. */
const MAX_HARD_RESETS = 8
const HARD_RESET_WINDOW_MS = 60_000

/** Answers the resets that still count, with the new one. Answers undefined when there were too many. */
function countReset(earlier: readonly number[], now: number): readonly number[] | undefined {
  const recent = earlier.filter((time) => now - time <= HARD_RESET_WINDOW_MS)
  return recent.length < MAX_HARD_RESETS ? [...recent, now] : undefined
}

/** Whether a graphics context can be had. There is none while the graphics process starts again. */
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

/** Calls back after each reset. Answers the function that ends this. */
export function followRecovery(onReset: () => void): () => void {
  window.addEventListener(WEBGL_RECOVERY_RESET_EVENT, onReset)
  return () => window.removeEventListener(WEBGL_RECOVERY_RESET_EVENT, onReset)
}

type Settling = { readonly resolve: () => void; readonly reject: (error: Error) => void }

/** While there are no graphics, this is what everybody waits for who wants to draw. Once they have been given up, it fails. */
let absence: (Settling & { readonly end: Promise<void> }) | undefined

export const untilGraphicsAreBack = (): Promise<void> | undefined => absence?.end

export function installWebglRecovery(log: (message: string) => void): void {
  let resets: readonly number[] = []
  let lostAt = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  /** From now on the views show no number or text that belongs to a picture which they cannot draw. */
  const reset = () => {
    destroyStackRendering(enabledViewportIds())
    window.dispatchEvent(new Event(WEBGL_RECOVERY_RESET_EVENT))
  }
  const beginAbsence = () => {
    let settling!: Settling
    const end = new Promise<void>((resolve, reject) => (settling = { resolve, reject }))
    absence = { end, ...settling }
    // Nobody may be waiting.
    end.catch(() => {})
    reset()
  }
  const giveUp = () => {
    log('webgl context not restored; hard reset limit reached, giving up')
    if (!absence) beginAbsence()
    absence?.reject(new NoGraphicsError())
    window.dispatchEvent(new Event(WEBGL_RECOVERY_FAILED_EVENT))
  }
  const rebuild = (isRestored: boolean) => {
    if (timer === undefined) return
    clearTimeout(timer)
    timer = undefined
    if (!canDraw()) {
      if (!absence) beginAbsence()
      if (Date.now() - lostAt > NO_CONTEXT_LIMIT_MS) giveUp()
      else timer = setTimeout(onLate, RESTORE_TIMEOUT_MS)
      return
    }
    const counted = countReset(resets, Date.now())
    if (!counted) return giveUp()
    resets = counted
    log(isRestored ? 'webgl context restored; redrawing' : 'webgl context not restored in time; resetting rendering engine')
    if (!absence) return reset()
    absence.resolve()
    absence = undefined
  }
  const onLate = () => rebuild(false)
  const onRestored = () => rebuild(true)
  const onLost = (event: Event) => {
    // An engine that was given up on purpose loses its contexts too. By then the toolkit no longer knows it.
    const { renderingEngineId } = (event as CustomEvent<{ renderingEngineId: string }>).detail
    if (timer !== undefined || !hasLostContext(renderingEngineId)) return
    log('webgl context lost')
    lostAt = Date.now()
    timer = setTimeout(onLate, RESTORE_TIMEOUT_MS)
  }

  eventTarget.addEventListener(Enums.Events.WEBGL_CONTEXT_LOST, onLost)
  // Where the graphics went just before, a new engine has never had a context that could be lost.
  eventTarget.addEventListener(Enums.Events.ELEMENT_ENABLED, onLost)
  eventTarget.addEventListener(Enums.Events.WEBGL_CONTEXT_RESTORED, onRestored)
}

/** Takes the stack viewports down and gives their memory back, before an advanced window opens. */
export function suspendStackRendering(viewportIds: readonly string[]): void {
  destroyStackRendering(viewportIds)
  releaseAllTrackedImageIds()
  // The browser would free the images only once the page needs memory itself. By then the other window may have run out of it.
  const { gc } = globalThis as { gc?(how: { readonly type: 'major'; readonly execution: 'async' }): unknown }
  void gc?.({ type: 'major', execution: 'async' })
}
