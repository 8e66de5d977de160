import { withOwnColors } from '../../lesions/index.ts'
import { measuredSeriesOf, type MeasuredCell } from '../measured/measured-cell.ts'
import { savedOf } from '../results/study-results.ts'

/** Saved lesions of the series may be shown beside those of the cell: on the image, only their colours tell them apart. */
export function giveOwnColors({ lesions, listed, seriesUID }: MeasuredCell): void {
  const saved = savedOf(measuredSeriesOf(listed.getState())).filter(({ seriesInstanceUID }) => seriesInstanceUID === seriesUID)
  lesions.setState((now) => withOwnColors(now, saved.map(({ color }) => color)))
}
