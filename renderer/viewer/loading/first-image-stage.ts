/** Notes what the first image of each cell is waiting for, so that the program can say why opening takes long. */

/** The stages in the order in which an image passes through them. */
const STAGES = ['read', 'decode', 'render'] as const
type FirstImageStage = (typeof STAGES)[number]

const stages = new Map<string, FirstImageStage>()

export function setFirstImageStage(viewportId: string, stage: FirstImageStage | undefined): void {
  if (stage) stages.set(viewportId, stage)
  else stages.delete(viewportId)
}

/** The stage of the cell that is furthest behind. */
export function getFirstImageStage(): FirstImageStage | undefined {
  const waiting = new Set(stages.values())
  return STAGES.find((stage) => waiting.has(stage))
}
