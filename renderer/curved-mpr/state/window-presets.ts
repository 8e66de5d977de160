/** The windows that the user can choose from, and the one that a series starts with. */
import { isCt } from '#shared/images/modality.ts'
import type { VoiWindow } from '#shared/windows/window-records.ts'
import type { CprWindowLevel } from '../reformat/raster.ts'

/** Along a spine one looks at spongy bone, so "Bone" is narrower here than in the cells of the main window, which show dense bone too. */
const CURVED_MPR_CT_PRESETS = [
  { id: 'soft', center: 40, width: 400 },
  { id: 'bone', center: 300, width: 1500 },
  { id: 'angio', center: 100, width: 600 },
] as const

const CURVED_MPR_MR_PRESETS = [
  { id: 't1', center: 500, width: 1000 },
  { id: 't2', center: 200, width: 800 },
  { id: 'spine', center: 400, width: 1400 },
] as const

export const curvedMprPresetsForModality = (modality: string) => (isCt(modality) ? CURVED_MPR_CT_PRESETS : CURVED_MPR_MR_PRESETS)

/** Starts with the window of the main window's cell, if there is a usable one. */
export function defaultCurvedMprWindowLevel(modality: string, voi: VoiWindow | undefined): CprWindowLevel {
  if (voi && Number.isFinite(voi.wl) && Number.isFinite(voi.ww) && voi.ww > 0) return { center: voi.wl, width: voi.ww }
  return isCt(modality) ? { center: 40, width: 400 } : { center: 400, width: 1200 }
}
