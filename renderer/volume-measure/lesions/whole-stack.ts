import { withOwnUids } from '#shared/images/own-uids.ts'
import { wholeSeries } from '../../session/index.ts'
import { cellLesions } from './cell-lesions.ts'
import { stackOf } from './stack.ts'

/** Settles once the cell's stack has all images of its series: half of a lesion would measure as if it were all of it. */
export async function wholeStack(viewportId: string): Promise<void> {
  const cell = cellLesions(viewportId)
  const uid = cell.getState().series?.seriesInstanceUID
  const whole = uid && (await wholeSeries(uid))
  const instances = whole ? withOwnUids(whole.instances) : []
  const { series, stack } = cell.getState()
  if (!whole || series?.seriesInstanceUID !== uid || (series.instances === instances && stack.spacingMm)) return
  // The list knows of new images a moment before the cell does.
  cell.setState({ series: { ...series, instances }, stack: stackOf(instances) })
}
