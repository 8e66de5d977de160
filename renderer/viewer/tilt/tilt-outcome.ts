/** Decides what the user is told about a tilted gantry, and what the usage statistics count. */
import type { TiltCorrectionStatus } from '../../imaging/index.ts'
import { reportUsage, type TiltAngleBucket } from '../../analytics/index.ts'
import { storeGantryTiltFailure } from './tilt-choice.ts'

export function gantryTiltAngleBucket(angleDeg: number): TiltAngleBucket {
  const angle = Math.abs(angleDeg)
  return angle < 5 ? '1-5' : angle < 15 ? '5-15' : '15+'
}

/** Call once for each volume that a view has loaded. */
export function publishTiltLoadOutcome(seriesInstanceUID: string, status: TiltCorrectionStatus): void {
  storeGantryTiltFailure(seriesInstanceUID, status)
  if (!status.applied) return
  reportUsage({ type: 'featureUsed', feature: 'tilt_correction', angleBucket: gantryTiltAngleBucket(status.angleDeg ?? 0) })
  reportUsage({ type: 'featureResult', feature: 'tilt', result: 'ok' })
}

/** The key of the message, under "mpr.gantryTilt.", that says why the tilt was not corrected. Undefined if nothing failed. */
export function tiltFailureMessageKey(reason: TiltCorrectionStatus['reason']): 'tooLarge' | 'noMemory' | 'unavailable' | undefined {
  switch (reason) {
    case undefined:
    case 'not_tilted':
      return undefined
    case 'angle_too_large':
      return 'tooLarge'
    case 'no_headroom':
    case 'over_budget':
      return 'noMemory'
    default:
      return 'unavailable'
  }
}

type TiltView = {
  readonly isLoading: boolean
  /** What became of the correction in the volume on screen. */
  readonly shown?: TiltCorrectionStatus
  readonly isWanted: boolean
  /** Why the tilt can never be corrected, if an earlier load has found that out. */
  readonly failureReason?: TiltCorrectionStatus['reason']
}

/** Keys of messages under "mpr.gantryTilt.". */
type TiltNotice = {
  readonly notice: 'notice' | 'working' | 'corrected'
  /** Says why the tilt was not corrected. It is added to the notice, since the views are still askew. */
  readonly refusal?: ReturnType<typeof tiltFailureMessageKey>
}

export function gantryTiltNotice({ isLoading, shown, isWanted, failureReason }: TiltView): TiltNotice {
  if (isLoading && (isWanted || shown?.applied)) return { notice: 'working' }
  if (shown?.applied) return { notice: 'corrected' }
  return { notice: 'notice', refusal: tiltFailureMessageKey(failureReason ?? shown?.reason) }
}
