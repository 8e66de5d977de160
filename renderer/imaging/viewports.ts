import type { Enums, Types } from '@cornerstonejs/core'

export const RENDERING_ENGINE_ID = 'vexaRenderingEngine'

export type StackViewport = Types.IStackViewport
export type AnyViewport = Types.IViewport

const notYet = (): never => {
  throw new Error('not built yet')
}

/** Slots 0 to 3. */
export const viewportIdForSlot = (slot: number): string => `vexa-viewport-${slot}`

export async function enableStackViewport(_element: HTMLDivElement, _viewportId: string): Promise<StackViewport> {
  return notYet()
}
export async function enableOrthographicViewport(
  _element: HTMLDivElement,
  _viewportId: string,
  _orientation: Enums.OrientationAxis,
): Promise<Types.IVolumeViewport> {
  return notYet()
}
/** Does nothing when the id has meanwhile been given to another element. */
export function disableStackViewportIfBound(_viewportId: string, _element: HTMLDivElement): void {}
export function getStackViewport(_viewportId: string): StackViewport | undefined {
  return undefined
}
export function getEnabledViewport(_viewportId: string): AnyViewport | undefined {
  return undefined
}
export function getStackViewportElement(_viewportId: string): HTMLDivElement | undefined {
  return undefined
}
export async function resizeRenderingEngine(): Promise<void> {}
/** 0-based. */
export async function scrollToImageIndex(_index: number, _viewportId: string): Promise<void> {}
export async function waitFrames(_count: number): Promise<void> {}
export function setActiveViewport(_viewportId: string): void {}
export function getActiveViewport(): string | undefined {
  return undefined
}
