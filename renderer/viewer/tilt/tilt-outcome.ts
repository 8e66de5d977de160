/** What is to be said of a load with a tilted gantry: to the user, and to whoever counts how the program is used. */
import type { TiltCorrectionStatus } from '../../imaging/index.ts'
import { reportUsage, type TiltAngleBucket } from '../../analytics/index.ts'
import { rememberGantryTiltFailure } from './tilt-choice.ts'

export function gantryTiltAngleBucket(angleDeg: number): TiltAngleBucket {
  const angle = Math.abs(angleDeg)
  return angle < 5 ? '1-5' : angle < 15 ? '5-15' : '15+'
}

/** To be called once for each volume that a view has loaded. */
export function publishTiltLoadOutcome(seriesInstanceUID: string, status: TiltCorrectionStatus): void {
  rememberGantryTiltFailure(seriesInstanceUID, status)
  if (!status.applied) return
  reportUsage({ type: 'featureUsed', feature: 'tilt_correction', angleBucket: gantryTiltAngleBucket(status.angleDeg ?? 0) })
  reportUsage({ type: 'featureResult', feature: 'tilt', result: 'ok' })
}

/** Under "mpr.gantryTilt." in the viewer's messages; nothing for what is no failure. */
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
  /** Of the volume on screen. */
  readonly shown?: TiltCorrectionStatus
  readonly isWanted: boolean
  /** Remembered from an earlier load. */
  readonly failureReason?: TiltCorrectionStatus['reason']
}

/** Under "mpr.gantryTilt." in the viewer's messages. */
type TiltNotice = {
  readonly notice: 'notice' | 'working' | 'corrected'
  /** Why the tilt stays as it is. To be said after the notice, for the views are still askew. */
  readonly refusal?: ReturnType<typeof tiltFailureMessageKey>
}

export function gantryTiltNotice({ isLoading, shown, isWanted, failureReason }: TiltView): TiltNotice {
  if (isLoading && (isWanted || shown?.applied)) return { notice: 'working' }
  if (shown?.applied) return { notice: 'corrected' }
  return { notice: 'notice', refusal: tiltFailureMessageKey(failureReason ?? shown?.reason) }
}
