/** Measures the volumes of lesions in the cells of the main window. */
export { followLesions } from './leaving/follow-lesions.ts'
export { followRescue } from './rescue/follow-rescue.ts'
export { canHaveLesions, isVolumeMeasureModality } from './panel/can-have-lesions.ts'
export { VolumeMeasureCellControl } from './panel/cell-control.tsx'
export { useSavedVolumeCount } from './saving/use-results.ts'
