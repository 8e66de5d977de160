/** The windows that show one series beside their main window, as host and pages both know them. */
import { CURVED_MPR_ENABLED } from '../settings/build-settings.ts'

type AdvancedWindowRecord = {
  /** The address fragment that tells a page that it is a window of this kind. */
  readonly route: string
  /** The name of the page's call that opens the window. The channel to the host is "viewer:" followed by this name. */
  readonly launch: `open${string}Window`
  /** The reason why this build does not open the window. Absent where it does. */
  readonly refusal: string | undefined
}

export const ADVANCED_WINDOW_KINDS = {
  mpr: { route: 'mpr', launch: 'openMprWindow', refusal: undefined },
  volume3d: { route: 'volume3d', launch: 'openVolume3dWindow', refusal: undefined },
  segmentation: { route: 'segmentation', launch: 'openSegmentationWindow', refusal: 'segmentation_disabled' },
  curvedMpr: { route: 'curved-mpr', launch: 'openCurvedMprWindow', refusal: CURVED_MPR_ENABLED ? undefined : 'curved_mpr_disabled' },
} as const satisfies Readonly<Record<string, AdvancedWindowRecord>>

export const advancedWindowKinds = Object.keys(ADVANCED_WINDOW_KINDS) as (keyof typeof ADVANCED_WINDOW_KINDS)[]
