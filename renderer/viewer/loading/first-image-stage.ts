/** What the first image of each cell waits for, so that a slow opening can say where it is stuck. */

/** Least advanced first. */
const STAGES = ['read', 'decode', 'render'] as const
type FirstImageStage = (typeof STAGES)[number]

const stages = new Map<string, FirstImageStage>()

export function setFirstImageStage(viewportId: string, stage: FirstImageStage | undefined): void {
  if (stage) stages.set(viewportId, stage)
  else stages.delete(viewportId)
}

/** The least advanced of all cells. */
export function getFirstImageStage(): FirstImageStage | undefined {
  const waiting = new Set(stages.values())
  return STAGES.find((stage) => waiting.has(stage))
}
