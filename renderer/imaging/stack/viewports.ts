/** The page's rendering engine, and on it the viewports of the cells. */
import { Enums, getOrCreateCanvas, getRenderingEngine, RenderingEngine, StackViewport as ToolkitStackViewport, type Types } from '@cornerstonejs/core'
import { dot, minus, type Vector3 } from '#shared/geometry/vectors.ts'
import { dropHalfDrawn } from '../annotations/annotation-events.ts'
import { frame, framingOf, type ToolkitViewport } from './camera.ts'
import { showSlicesOnceLoaded } from './loaded-slices.ts'

export const RENDERING_ENGINE_ID = 'vexaRenderingEngine'

type StackViewport = ToolkitStackViewport
type AnyViewport = Types.IViewport

const IMAGE_BACKGROUND: Types.Point3 = [0, 0, 0]

/** Cells have the slots 0 to 3. */
export const viewportIdForSlot = (slot: number): string => `vexa-viewport-${slot}`

function existingEngine(): RenderingEngine | undefined {
  return getRenderingEngine(RENDERING_ENGINE_ID) as RenderingEngine | undefined
}

/** Makes a new engine if there is none, as after the last one was given up. */
function engine(): RenderingEngine {
  return existingEngine() ?? new RenderingEngine(RENDERING_ENGINE_ID)
}

export function getEnabledViewport(viewportId: string): AnyViewport | undefined {
  return existingEngine()?.getViewport(viewportId)
}

/** The id of the viewport that a part of the page belongs to. Absent outside of viewports. */
export const viewportIdAt = (part: Element): string | undefined => part.closest<HTMLElement>('[data-viewport-uid]')?.dataset.viewportUid

export function getStackViewport(viewportId: string): StackViewport | undefined {
  const viewport = getEnabledViewport(viewportId)
  return viewport instanceof ToolkitStackViewport ? viewport : undefined
}

/** After a crash of the graphics process the visible canvas comes back empty too, and later than the engine. */
function redrawWhenRestored(viewport: AnyViewport): void {
  viewport.canvas.oncontextrestored = () => getEnabledViewport(viewport.id)?.render()
}

/**
 * Hides these keys from the toolkit. It keeps the browser from acting on any key, and so would hold the focus on the image for ever, and
 * nobody could leave the full screen by the key that has filled it.
 */
const keepKeysFromToolkit = (event: KeyboardEvent) => ['Tab', 'F11'].includes(event.key) && event.stopPropagation()

/** After a tap the browser also sends a mouse click, and the toolkit would draw everything twice. */
const endTouch = (event: TouchEvent) => event.cancelable && event.preventDefault()

type Enabled = Pick<Types.PublicViewportInput, 'type'> & { readonly orientation?: Enums.OrientationAxis }

function enable(element: HTMLDivElement, viewportId: string, { type, orientation }: Enabled): void {
  // The toolkit takes the tools from a viewport that it replaces. One that was drawing would still hear the presses on the element.
  dropHalfDrawn(viewportId)
  // An image is opaque, so the browser need not mix it with what lies behind. Only the first call for a context decides this.
  getOrCreateCanvas(element).getContext('2d', { alpha: false })
  element.addEventListener('keydown', keepKeysFromToolkit, true)
  element.addEventListener('touchend', endTouch)
  // Otherwise the browser takes two fingers for itself and enlarges the whole page.
  element.style.touchAction = 'none'
  const { tabIndex } = element
  engine().enableElement({ viewportId, element, type, defaultOptions: { background: IMAGE_BACKGROUND, orientation } })
  // The toolkit has taken the element out of the order of the Tab key.
  element.tabIndex = tabIndex
}

/** The viewport is empty at first. The same element under the same id keeps its viewport with all that it shows. */
export function enableStackViewport(element: HTMLDivElement, viewportId: string): void {
  const existing = getStackViewport(viewportId)
  if (existing?.element === element) return
  enable(element, viewportId, { type: Enums.ViewportType.STACK })
  const viewport = getStackViewport(viewportId)
  if (!viewport) throw new Error(`Viewport ${viewportId} not available after enableElement`)
  showSlicesOnceLoaded(viewport)
  redrawWhenRestored(viewport)
}

/** A plane that moves or turns by less does so only by rounding. */
const SAME_PLANE = 1e-4

type PlaneOfCamera = { readonly focalPoint: Vector3; readonly viewPlaneNormal: Vector3 }

/** A drawing in hand would otherwise go on in the next plane. */
function dropHalfDrawnBeforePlaneMoves(viewport: Types.IVolumeViewport): void {
  const place = viewport.setCamera.bind(viewport)
  viewport.setCamera = (camera, ...rest) => {
    const before = viewport.getCamera() as PlaneOfCamera
    const { focalPoint = before.focalPoint, viewPlaneNormal = before.viewPlaneNormal } = camera as Partial<PlaneOfCamera>
    const moved = Math.abs(dot(minus(focalPoint, before.focalPoint), before.viewPlaneNormal))
    if (moved > SAME_PLANE || dot(viewPlaneNormal, before.viewPlaneNormal) < 1 - SAME_PLANE) dropHalfDrawn(viewport.id)
    place(camera, ...rest)
  }
}

export function enableOrthographicViewport(
  element: HTMLDivElement,
  viewportId: string,
  orientation: Enums.OrientationAxis,
): Types.IVolumeViewport {
  enable(element, viewportId, { type: Enums.ViewportType.ORTHOGRAPHIC, orientation })
  const viewport = getEnabledViewport(viewportId)
  if (!viewport) throw new Error(`Orthographic viewport ${viewportId} not available after enableElement`)
  redrawWhenRestored(viewport)
  dropHalfDrawnBeforePlaneMoves(viewport as Types.IVolumeViewport)
  return viewport as Types.IVolumeViewport
}

export function disableViewport(viewportId: string): void {
  existingEngine()?.disableElement(viewportId)
}

let isChangingSize = false

/** Whether the engine is just changing its size. Each rebuilt plane then goes to its middle slice and back. */
export const isResizing = (): boolean => isChangingSize

/**
 * Tells the engine the new sizes of its elements. An image that filled its cell still does, and a zoomed one keeps its
 * zoom.
 */
export function resizeRenderingEngine(): void {
  const existing = existingEngine()
  const framings = (existing?.getViewports() as ToolkitViewport[] | undefined)?.map((viewport) => ({ viewport, framing: framingOf(viewport) }))
  isChangingSize = true
  try {
    existing?.resize(true, true)
  } finally {
    isChangingSize = false
  }
  for (const { viewport, framing } of framings ?? []) frame(viewport, framing)
}

export async function waitFrames(count: number): Promise<void> {
  for (let frame = 0; frame < count; frame++) await new Promise((resolve) => requestAnimationFrame(resolve))
}

export function enabledViewportIds(): readonly string[] {
  return existingEngine()?.getViewports().map(({ id }) => id) ?? []
}

/** All viewports of an engine draw on the same context. Absent where the toolkit got only one of the older kind, which stays black. */
function graphicsContextOf(of: RenderingEngine): WebGL2RenderingContext | undefined {
  const [viewport] = of.getViewports()
  if (!viewport) return undefined
  return of.getOffscreenMultiRenderWindow(viewport.id).getOpenGLRenderWindow().getCanvas().getContext('webgl2') ?? undefined
}

/** Whether the graphics of an engine were lost. Also true for one that shows nothing, since its context cannot be asked. */
export function hasLostContext(engineId: string): boolean {
  const asked = getRenderingEngine(engineId) as RenderingEngine | undefined
  return asked !== undefined && (graphicsContextOf(asked)?.isContextLost() ?? true)
}

/** Removes all viewports, and with them the graphics context and its memory. */
export function destroyRenderingEngine(): void {
  const old = existingEngine()
  if (!old) return
  const context = graphicsContextOf(old)
  old.destroy()
  // Without this the browser would keep the context's memory until the next garbage collection.
  context?.getExtension('WEBGL_lose_context')?.loseContext()
}
