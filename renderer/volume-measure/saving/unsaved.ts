/** What of a lesion would be lost if it went now, and whether it can be saved as it is. */
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { activeLesion, type Lesion, type LesionDrawing, type LesionList, type Method } from '../../lesions/index.ts'
import type { Measured } from '../measured/measured-cell.ts'
import { abcFiguresOf, isInPixels, outlinedSlicesOf, sliceVolumeOf } from '../measured/lesion-figures.ts'

type Figures = Pick<Measured, 'stack' | 'interpolates'>

export const isEmpty = ({ regions, lines, marks }: LesionDrawing): boolean =>
  regions.size === 0 && !lines.a && !lines.b && !marks.first && !marks.last

/** A lesion is measured either by its outlines or by its diameters. */
export function methodOf({ drawing, kind }: Pick<Lesion, 'drawing' | 'kind'>): Method {
  if (drawing.regions.size > 0) return kind === 'auto' ? 'auto' : 'slice'
  return isEmpty(drawing) ? (kind ?? 'abc') : 'abc'
}

type Known = Figures & { readonly cm3: number | undefined }

/** Lists ask for it with every change, and large lesions have hundreds of outlines. */
const volumes = new WeakMap<LesionDrawing, Known>()

export function volumeOf({ drawing }: Pick<Lesion, 'drawing'>, { stack, interpolates }: Figures): number | undefined {
  const known = volumes.get(drawing)
  if (known?.stack === stack && known.interpolates === interpolates) return known.cm3
  const cm3 = drawing.regions.size > 0
    ? sliceVolumeOf(outlinedSlicesOf(drawing, stack), stack, interpolates)?.volumeCm3
    : abcFiguresOf(drawing, stack).volumeCm3
  volumes.set(drawing, { stack, interpolates, cm3 })
  return cm3
}

/** Of the saved volume: outlines of other programs are not cut quite as finely. */
const SAME_WITHIN = 0.01

/** The drawing may be the same and count otherwise: in-between slices were left out, or the series has grown. */
export const volumeChangedSinceSaved = ({ volumeCm3 }: Pick<VolumeResultRecord, 'volumeCm3'>, now: number | undefined): boolean =>
  now !== undefined && Math.abs(now - volumeCm3) > volumeCm3 * SAME_WITHIN

type Results = readonly Pick<VolumeResultRecord, 'id'>[]

/** As the study's list has it, and only that counts. */
const isDrawingSaved = ({ drawing, saved }: Pick<Lesion, 'drawing' | 'saved'>, results: Results): boolean =>
  saved?.drawing === drawing && results.some(({ id }) => id === saved.record.id)

export const isSavedUnchanged = (lesion: Pick<Lesion, 'drawing' | 'saved'>, cell: Figures, results: Results): boolean =>
  isDrawingSaved(lesion, results) && !volumeChangedSinceSaved(lesion.saved!.record, volumeOf(lesion, cell))

export const unsavedLesions = (cell: LesionList & Figures, results: Results): readonly Lesion[] =>
  cell.lesions.filter((lesion) => !isEmpty(lesion.drawing) && !isSavedUnchanged(lesion, cell, results))

export type LeaveScope = 'active' | 'all'

/** Whether slices between outlines count is chosen for all lesions of the cell: nobody loses a lesion by that. */
export function lesionsToLose(cell: LesionList, results: Results, scope: LeaveScope): readonly Lesion[] {
  const lesions = scope === 'all' ? cell.lesions : [activeLesion(cell)]
  return lesions.filter((lesion) => !isEmpty(lesion.drawing) && !isDrawingSaved(lesion, results))
}

export type Hindrance = 'noSliceSpacing' | 'noPixelSpacing' | 'filledIn' | 'incomplete'

/** `filledIn`: so many slices between its outlines that the user has not accepted yet. */
export function whyNotSavable(lesion: Lesion, cell: Figures, filledIn: number): Hindrance | undefined {
  if (!cell.stack.spacingMm) return 'noSliceSpacing'
  if (isInPixels(lesion.drawing, cell.stack)) return 'noPixelSpacing'
  if (volumeOf(lesion, cell) === undefined) return 'incomplete'
  return filledIn > 0 ? 'filledIn' : undefined
}
