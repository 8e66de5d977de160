/** What the toolbar sets for all three planes. */
import { Enums } from '@cornerstonejs/core'
import { createStore } from 'zustand/vanilla'
import { bindTools, cancelDrawing, redrawAnnotations } from '../../imaging/index.ts'
import { mprBindings, type MprSlabSettings, type MprTool } from '../planes/mpr-tools.ts'
import { PLANES } from '../planes/mpr-cameras.ts'
import { shownVolume } from './mpr-planes.ts'
import { MPR_VIEWPORT_IDS, planeViewport } from './mpr-view.ts'

type MprControls = {
  readonly tool: MprTool
  readonly areCrosshairsShown: boolean
  /** When the crossing of the planes leaves a view, that view is panned after it. */
  readonly autoCenter: boolean
  readonly slab: MprSlabSettings
}

export const mprControls = createStore<MprControls>(() => ({
  tool: 'crosshairs',
  areCrosshairsShown: true,
  autoCenter: true,
  slab: { enabled: false, thicknessMm: 10, mode: 'average' },
}))

function applyTool(): void {
  const bindings = mprBindings(mprControls.getState().tool)
  for (const plane of PLANES) bindTools(MPR_VIEWPORT_IDS[plane], bindings)
}

function setMprPrimaryTool(tool: MprTool): void {
  for (const plane of PLANES) cancelDrawing(MPR_VIEWPORT_IDS[plane])
  // Whoever chooses the crosshairs while they are hidden wants to see them again.
  mprControls.setState(({ areCrosshairsShown }) => ({ tool, areCrosshairsShown: areCrosshairsShown || tool === 'crosshairs' }))
  applyTool()
  redrawAnnotations()
}

/** Gives the left button to a tool. Choosing the same tool once more gives the button back to the crosshairs. */
export function chooseMprTool(chosen: MprTool): void {
  const { tool, areCrosshairsShown } = mprControls.getState()
  setMprPrimaryTool(tool === chosen && areCrosshairsShown ? 'crosshairs' : chosen)
}

export function toggleMprCrosshairsVisible(): void {
  const { areCrosshairsShown, tool } = mprControls.getState()
  mprControls.setState({ areCrosshairsShown: !areCrosshairsShown })
  setMprPrimaryTool(!areCrosshairsShown ? 'crosshairs' : tool === 'crosshairs' ? 'windowLevel' : tool)
}

const { COMPOSITE, AVERAGE_INTENSITY_BLEND, MAXIMUM_INTENSITY_BLEND, MINIMUM_INTENSITY_BLEND } = Enums.BlendModes
const BLEND_MODES: Readonly<Record<MprSlabSettings['mode'], Enums.BlendModes>> = {
  average: AVERAGE_INTENSITY_BLEND, mip: MAXIMUM_INTENSITY_BLEND, minip: MINIMUM_INTENSITY_BLEND,
}
/** For volumes in which white stands for the lowest values. */
const INVERTED_MODES: typeof BLEND_MODES = { ...BLEND_MODES, mip: BLEND_MODES.minip, minip: BLEND_MODES.mip }

function applySlab(): void {
  const { enabled, mode, thicknessMm } = mprControls.getState().slab
  const modes = shownVolume()?.isInverted ? INVERTED_MODES : BLEND_MODES
  for (const plane of PLANES) {
    const viewport = planeViewport(plane)
    viewport?.setBlendMode(enabled ? modes[mode] : COMPOSITE)
    // The toolkit counts the thickness from the plane to one side, so half of the slab.
    if (enabled) viewport?.setSlabThickness(thicknessMm / 2)
    else viewport?.resetSlabThickness()
    viewport?.render()
  }
  // The figures of regions are those of what is shown.
  redrawAnnotations()
}

export function setMprSlab(change: Partial<MprSlabSettings>): void {
  mprControls.setState(({ slab }) => ({ slab: { ...slab, ...change } }))
  applySlab()
}

/** Gives new viewports the tools and the slab that are set. */
export function applyMprControls(): void {
  applyTool()
  applySlab()
}
