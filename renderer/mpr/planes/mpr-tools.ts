/** What the mouse does in the planes, by the tool that the user has chosen. */
import { TOOLS } from '../../tools/index.ts'
import type { MouseInput } from '../../imaging/index.ts'

type PlaneTool = {
  /**
   * The toolkit's name for the tool. Tools without one are our own: plane-mouse.ts takes the left button before the
   * toolkit hears of it.
   */
  readonly toolkit?: string
  readonly right: 'zoom' | 'windowLevel'
  readonly draws?: true
}

const MPR_TOOLS = {
  crosshairs: { right: 'zoom' },
  windowLevel: { toolkit: TOOLS.windowLevel.toolkit, right: 'zoom' },
  pan: { toolkit: TOOLS.pan.toolkit, right: 'zoom' },
  roll: { toolkit: 'PlanarRotate', right: 'zoom' },
  zoom: { toolkit: TOOLS.zoom.toolkit, right: 'windowLevel' },
  magnify: { right: 'windowLevel' },
  length: { toolkit: TOOLS.length.toolkit, right: 'windowLevel', draws: true },
  angle: { toolkit: TOOLS.angle.toolkit, right: 'windowLevel', draws: true },
  rect: { toolkit: TOOLS.rect.toolkit, right: 'windowLevel', draws: true },
  ellipse: { toolkit: TOOLS.ellipse.toolkit, right: 'windowLevel', draws: true },
  arrow: { toolkit: TOOLS.arrow.toolkit, right: 'windowLevel', draws: true },
} as const satisfies Record<string, PlaneTool>

export type MprTool = keyof typeof MPR_TOOLS

export const drawsInPlanes = (tool: MprTool): boolean => 'draws' in MPR_TOOLS[tool]

export function mprBindings(chosen: MprTool): ReadonlyMap<string, readonly MouseInput[]> {
  const bindings = new Map<string, MouseInput[]>()
  const bind = (name: string, input: MouseInput) => bindings.set(name, [...(bindings.get(name) ?? []), input])
  const { toolkit, right }: PlaneTool = MPR_TOOLS[chosen]
  if (toolkit) bind(toolkit, 'left')
  bind(TOOLS[right].toolkit, 'right')
  bind(TOOLS.pan.toolkit, 'middle')
  bind(TOOLS.zoom.toolkit, 'two fingers')
  bind(chosen === 'zoom' ? TOOLS.zoom.toolkit : TOOLS.scroll.toolkit, 'wheel')
  return bindings
}

/** The settings of the slab, which shows several slices as one image. */
export type MprSlabSettings = { readonly enabled: boolean; readonly thicknessMm: number; readonly mode: 'average' | 'mip' | 'minip' }

export const MPR_SLAB_MIN_MM = 1
export const MPR_SLAB_MAX_MM = 50
export const SLAB_MODES = ['average', 'mip', 'minip'] as const satisfies readonly MprSlabSettings['mode'][]

/** A click moves the planes to the brightest point behind it. With a drawing tool, a click draws instead. */
export const shouldJumpOnClick = ({ enabled, mode }: MprSlabSettings, tool: MprTool): boolean => enabled && mode === 'mip' && !drawsInPlanes(tool)
