/**
 * Lesions and what is drawn of them, as plain values and functions that change these. All work on them is done by
 * `volume-measure`.
 */
export { drawsNext, newCellLesions, waitingLesions, type CellLesions } from './cell-lesions.ts'
export {
  BRUSH_SIZE_MAX_MM, BRUSH_SIZE_MIN_MM, BRUSH_SIZE_STEP_MM, changedHand, type Hand, type OutlineMode,
} from './hand.ts'
export {
  activateLesion, activeLesion, addLesion, canAddLesion, changeLesion, chooseLesionMethod, freeColor, initialLesionList,
  lesionName, lesionSaveName, MAX_LESIONS_PER_CELL, newLesionId, putBackLesion, removeLesion, VOLUME_RESULT_COLORS, withInterpolation,
  type LesionList,
} from './lesion-list.ts'
export { isEmpty, methodOf, NOT_KNOWN, NOTHING_DRAWN, type ImageUid, type Lesion, type LesionDrawing, type Line, type Method } from './lesion.ts'
export { isSavedShown, withSavedShown, type ShownSaved } from './shown-saved.ts'
export {
  newWizard, type Bounds, type Box, type CorrectionNote, type Growth, type GrowthSettings, type Seed, type Wizard, type WizardError, type WizardStep,
} from './wizard.ts'
