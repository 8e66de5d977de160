/** Describes a cell for everything that measures lesions in it. */
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { withOwnUids } from '#shared/images/own-uids.ts'
import { remember } from '#shared/remember.ts'
import { lastingSeriesUid } from '#shared/studies/series-queries.ts'
import { imageIdsOfInstance } from '../../imaging/index.ts'
import type { CellLesions, ImageUid } from '../../lesions/index.ts'
import { isWholeSeries, scanSession } from '../../session/index.ts'
import type { Cell, ListedSeries } from '../../viewer/index.ts'
import { analyzeSliceSpacing, type SliceSpacingAnalysis } from './spacing-analysis.ts'
import { stackOf, type Stack } from './stack.ts'

export type MeasuredCell = Pick<Cell, 'viewportId' | 'seriesUID' | 'listed' | 'lesions' | 'tools' | 'goTo'> & { readonly loader: Pick<Cell['loader'], 'state'> }

type SeriesLoad = ReturnType<MeasuredCell['loader']['state']['getState']>

/** The series on which lesions are measured. */
export type MeasuredSeries = {
  /** The key of the study, which also tells its patient from others. */
  readonly studyInstanceUID: string
  /** The identifier that the series has whatever else is open. */
  readonly seriesInstanceUID: string
  readonly seriesDescription: string
  readonly modality: string
  /** Each instance has a UID of its own, even if the files repeat one. */
  readonly instances: readonly InstanceRecord[]
}

export const measuredSeriesOf = remember(({ study, series }: ListedSeries): MeasuredSeries => {
  const { seriesDescription = '', modality = '', instances } = series
  const seriesInstanceUID = lastingSeriesUid(series.seriesInstanceUID)
  return { studyInstanceUID: study.key, seriesInstanceUID, seriesDescription, modality: modality.toUpperCase(), instances: withOwnUids(instances) }
})

export const stackIn = ({ listed, seriesUID }: Pick<MeasuredCell, 'listed' | 'seriesUID'>): Stack =>
  stackOf(measuredSeriesOf(listed.getState()).instances, isWholeSeries(scanSession.getState(), seriesUID))

/** Undefined while images of the series may still be found. Until then its slices seem to lie further apart than they do. */
export const spacingIn = ({ listed, seriesUID }: MeasuredCell): SliceSpacingAnalysis | undefined =>
  isWholeSeries(scanSession.getState(), seriesUID) ? analyzeSliceSpacing(measuredSeriesOf(listed.getState()).instances) : undefined

const NONE: ReadonlySet<ImageUid> = new Set()

/** The images that cannot be shown, as far as they have been tried. The user can neither draw on them nor check an estimate there. */
export const unshowableOf = ({ instances }: MeasuredSeries, { broken }: Pick<SeriesLoad, 'broken'>): ReadonlySet<ImageUid> =>
  broken.size === 0
    ? NONE
    : new Set(instances.filter((instance) => imageIdsOfInstance(instance).some((id) => broken.has(id))).map(({ sopInstanceUID = '' }) => sopInstanceUID))

export const unshowableIn = ({ listed, loader }: MeasuredCell): ReadonlySet<ImageUid> =>
  unshowableOf(measuredSeriesOf(listed.getState()), loader.state.getState())

/** The lesions of a cell with all that their figures depend on. */
export type Measured = CellLesions & { readonly series: MeasuredSeries; readonly stack: Stack }

/** The current state of the cell. */
export const measuredIn = (cell: MeasuredCell): Measured =>
  ({ ...cell.lesions.getState(), series: measuredSeriesOf(cell.listed.getState()), stack: stackIn(cell) })
