import { withOwnColors } from '../../lesions/index.ts'
import { measuredSeriesOf, type MeasuredCell } from '../measured/measured-cell.ts'
import { savedOf } from '../results/study-results.ts'

/** Gives new lesions colours that no saved lesion of the series has, since saved ones may be shown on the same image. */
export function giveOwnColors({ lesions, listed, seriesUID }: MeasuredCell): void {
  const saved = savedOf(measuredSeriesOf(listed.getState())).filter(({ seriesInstanceUID }) => seriesInstanceUID === seriesUID)
  lesions.setState((now) => withOwnColors(now, saved.map(({ color }) => color)))
}
