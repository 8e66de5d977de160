/** Tells which lesions have unsaved changes, and whether a lesion can be saved. */
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { activeLesion, isEmpty, methodOf, type ImageUid, type Lesion, type LesionDrawing, type LesionList } from '../../lesions/index.ts'
import { abcFiguresOf, isInPixels, sliceVolumeOf } from '../measured/lesion-figures.ts'
import { filledInSlices } from '../measured/slice-gaps.ts'
import type { Stack } from '../measured/stack.ts'

type Known = Pick<Lesion, 'interpolates'> & { readonly stack: Stack; readonly cm3: number | undefined }

/** Volumes that are known already. Lists ask for them at every change, and a large lesion has hundreds of outlines. */
const volumes = new WeakMap<LesionDrawing, Known>()

export function volumeOf({ drawing, interpolates }: Pick<Lesion, 'drawing' | 'interpolates'>, stack: Stack): number | undefined {
  const known = volumes.get(drawing)
  if (known?.stack === stack && known.interpolates === interpolates) return known.cm3
  const cm3 = drawing.regions.size > 0
    ? sliceVolumeOf({ drawing, interpolates }, stack)?.volumeCm3
    : abcFiguresOf(drawing, stack).volumeCm3
  volumes.set(drawing, { stack, interpolates, cm3 })
  return cm3
}

/**
 * The difference up to which two volumes count as the same, as a share of the saved one. Outlines saved by other
 * programs are a little coarser, so their volume differs a little.
 */
const SAME_WITHIN = 0.01

/**
 * True if the volume has changed since the lesion was saved. This can happen without a change of the drawing: slices
 * between outlines may count differently, or more images of the series may have been found.
 */
export const volumeChangedSinceSaved = ({ volumeCm3 }: Pick<VolumeResultRecord, 'volumeCm3'>, now: number | undefined): boolean =>
  now !== undefined && Math.abs(now - volumeCm3) > volumeCm3 * SAME_WITHIN

type Results = readonly Pick<VolumeResultRecord, 'id'>[]

/** True if the drawing is saved. The list of the study decides, since another window may have deleted the lesion. */
const isDrawingSaved = ({ drawing, saved }: Pick<Lesion, 'drawing' | 'saved'>, results: Results): boolean =>
  saved?.drawing === drawing && results.some(({ id }) => id === saved.record.id)

/** The saved version of a lesion if another cell or window has saved one that the drawing here does not contain. */
export const newerVersion = <Record extends Pick<VolumeResultRecord, 'id' | 'createdAt'>>(
  { drawing, saved }: Pick<Lesion, 'drawing' | 'saved'>, results: readonly Record[],
): Record | undefined =>
  saved ? results.find(({ id, createdAt }) =>
    id === saved.record.id && (createdAt !== saved.record.createdAt || drawing.follows !== saved.drawing.follows)) : undefined

/** The same, but only if the user has unsaved changes here and must therefore choose a version. */
export const savedElsewhere: typeof newerVersion = (lesion, results) =>
  lesion.drawing === lesion.saved?.drawing ? undefined : newerVersion(lesion, results)

export const isSavedUnchanged = (lesion: Pick<Lesion, 'drawing' | 'interpolates' | 'saved'>, stack: Stack, results: Results): boolean =>
  isDrawingSaved(lesion, results) && !volumeChangedSinceSaved(lesion.saved!.record, volumeOf(lesion, stack))

export const unsavedLesions = (cell: LesionList & { readonly stack: Stack }, results: Results): readonly Lesion[] =>
  cell.lesions.filter((lesion) => !isEmpty(lesion.drawing) && !isSavedUnchanged(lesion, cell.stack, results))

export type LeaveScope = 'active' | 'all'

/**
 * Answers the lesions of which drawings would be lost. A volume that changed only because slices between outlines count
 * differently is no loss.
 */
export function lesionsToLose(cell: LesionList, results: Results, scope: LeaveScope): readonly Lesion[] {
  const lesions = scope === 'all' ? cell.lesions : [activeLesion(cell)]
  return lesions.filter((lesion) => !isEmpty(lesion.drawing) && !isDrawingSaved(lesion, results))
}

export type Hindrance = 'noSliceSpacing' | 'noPixelSpacing' | 'incomplete'

/** Answers why a lesion cannot be saved yet, or undefined if it can. */
export function whyNotSavable(lesion: Lesion, stack: Stack): Hindrance | undefined {
  if (!stack.spacingMm) return 'noSliceSpacing'
  if (isInPixels(lesion.drawing, stack)) return 'noPixelSpacing'
  return volumeOf(lesion, stack) === undefined ? 'incomplete' : undefined
}

/**
 * How many estimated slices the user has not checked yet. Whoever draws slice by slice does so before he saves. Nobody can check those that
 * cannot be shown.
 */
export const slicesToCheck = (lesion: Lesion, stack: Stack, unshowable: ReadonlySet<ImageUid>): number =>
  methodOf(lesion) === 'slice' ? filledInSlices(lesion, stack).filter((slice) => !unshowable.has(stack.images[slice]!.uid)).length : 0
