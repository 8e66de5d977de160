/** What the buttons of the toolbar do to the scene. */
import type { Side } from '#shared/geometry/body-planes.ts'
import type { Size } from '#shared/geometry/view-place.ts'
import { changeCuts } from './cut-steps.ts'
import { anatomicalViewOrientation, fitted, resized, zoomed } from './eye.ts'
import { changeScene, startingCutPlane, WHOLE_BOX, type PrimaryTool } from './volume-scene.ts'

/**
 * Gives the left button to a tool. Choosing a cutting or drawing tool once more gives the button back to turning the
 * volume.
 */
export function choosePrimaryTool(chosen: PrimaryTool): void {
  changeCuts(({ tool, grid, cutPlane }) => {
    const isNavigation = chosen === 'rotate' || chosen === 'roll' || chosen === 'pan'
    if (tool === chosen) return isNavigation ? {} : { tool: 'rotate' }
    return { tool: chosen, ...(chosen === 'scalpel' && { cutPlane: startingCutPlane(grid, cutPlane.axis) }) }
  })
}

const VIEWPORT_ZOOM_STEP = 1.1

export const zoomBy = (steps: 1 | -1): void => changeScene(({ eye, grid, size }) => ({ eye: zoomed(eye, VIEWPORT_ZOOM_STEP ** steps, grid, size) }))

export const changeSize = (size: Size): void => changeScene(({ eye, grid, size: before }) => ({ size, eye: resized(eye, grid, before, size) }))

export const fitVolume = (): void => changeScene(({ eye, grid, size }) => ({ eye: fitted(grid, eye, size) }))

export const showFrom = (side: Side): void =>
  changeScene(({ grid, size }) => ({ eye: fitted(grid, anatomicalViewOrientation(side, grid), size) }))

/** The plane is turned about the point that it passes through. */
export const setCutAxis = (axis: Side): void => changeCuts(({ cutPlane }) => ({ cutPlane: { ...cutPlane, axis } }))

/** Brings back everything that was cut away. */
export const resetAllCuts = (): void =>
  changeCuts(({ grid, cutPlane }) => ({ cuts: [], isCropOn: false, cropBox: WHOLE_BOX, cutPlane: startingCutPlane(grid, cutPlane.axis) }))
