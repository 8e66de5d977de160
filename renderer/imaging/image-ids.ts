import type { InstanceRecord } from '#shared/instance-record.ts'

/** Names one frame to the imaging toolkit. A file keeps its ids as long as the page lives. */
export type ImageId = string

export async function imageIdsForInstance(_instance: InstanceRecord): Promise<readonly ImageId[]> {
  throw new Error('not built yet')
}
/** The ids of a file that has been read before; never reads. */
export function peekImageIdsForInstance(_instance: InstanceRecord): readonly ImageId[] | undefined {
  return undefined
}
export function releaseImageIdsForSeriesExcept(_shownSeries: readonly string[]): void {}
export function resetTrackedImageIds(): void {}
export function releaseAllTrackedImageIds(): void {}
export function bumpOpticalReadToken(): void {}
export function isOpticalReadAborted(_error: unknown): boolean {
  return false
}
export function getCachedLoadedCount(_seriesUID: string): number {
  return 0
}
export function setCachedLoadedCount(_seriesUID: string, _count: number): void {}
