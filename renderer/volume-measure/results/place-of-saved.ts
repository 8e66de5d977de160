/** Leads a cell to a saved lesion. */
import type { Box } from '#shared/geometry/box.ts'
import type { Polygon, VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { cellView } from '../../imaging/index.ts'
import { idsOf, stackFramesOf, type Cell, type Place } from '../../viewer/index.ts'
import { placeInPatient, stackAxesOf } from '../body/stack-axes.ts'
import { imageOnScreen } from '../draw/place.ts'
import { measuredSeriesOf, stackIn } from '../measured/measured-cell.ts'
import { middleIndex } from './saved-images.ts'

/** A point that surely lies within the outline, however it is bent: the middle of the longest stretch at half its height. */
export function pointWithin(outline: Polygon): readonly [x: number, y: number] {
  const heights = outline.map(([, y]) => y)
  const y = (Math.min(...heights) + Math.max(...heights)) / 2
  const crossings = outline.flatMap(([x1, y1], index) => {
    const [x2, y2] = outline[(index + 1) % outline.length]!
    return y1 > y === y2 > y ? [] : x1 + ((y - y1) / (y2 - y1)) * (x2 - x1)
  }).toSorted((a, b) => a - b)
  let [from = outline[0]![0], to = outline.at(-1)![0]] = crossings
  for (let at = 2; at + 1 < crossings.length; at += 2) if (crossings[at + 1]! - crossings[at]! > to - from) [from, to] = [crossings[at]!, crossings[at + 1]!]
  return [(from + to) / 2, y]
}

/** The image with this index among those on which lesions are measured. */
export const imageAt = ({ listed }: Pick<Cell, 'listed'>, index: number) => idsOf(stackFramesOf(listed.getState().series.instances))[index]

/**
 * On a rebuilt plane the cell goes to the middle of the lesion and stays on that plane, which shows where it cuts the lesion. A lesion
 * of which only diameters were measured has no body to cut, and is seen on its image alone.
 */
export function placeOfSaved(cell: Cell, record: VolumeResultRecord): Place | undefined {
  const { images, spacingMm } = stackIn(cell)
  const index = middleIndex(record, images.map(({ uid }) => uid))
  const imageId = index === undefined ? undefined : imageAt(cell, index)
  if (index === undefined || !imageId) return undefined
  const outline = record.outlines.find(({ sopInstanceUID }) => sopInstanceUID === images[index]!.uid)?.outer
  const axes = cell.reformat.state.getState().plane && outline?.length ? stackAxesOf(measuredSeriesOf(cell.listed.getState()).instances, spacingMm, { first: index, last: index }) : undefined
  if (!axes || !outline) return { imageId }
  const [x, y] = pointWithin(outline)
  return { point: { position: placeInPatient(axes, [x, y, index + 0.5]) } }
}

/** The outline or the diameter of the lesion that lies on the image on screen. */
function lineOnScreen(cell: Cell, { abcLines, outlines }: VolumeResultRecord): Polygon | undefined {
  const uid = imageOnScreen(cell)?.uid
  const isDrawnHere = ({ sopInstanceUID }: { readonly sopInstanceUID: string }) => sopInstanceUID === uid
  const line = abcLines?.find(isDrawnHere)
  return line ? [line.p1, line.p2] : outlines.find(isDrawnHere)?.outer
}

/** Whether the cell shows an image of the series that bears nothing of the lesion, so that there is a way to it. */
export function isOnOtherImages(cell: Cell, record: VolumeResultRecord): boolean {
  const [shown, place] = [imageOnScreen(cell), placeOfSaved(cell, record)]
  return shown !== undefined && place !== undefined && 'imageId' in place && place.imageId !== shown.imageId && !lineOnScreen(cell, record)
}

/**
 * Brings the lesion into sight on the image that is on screen, and out from under these panels, since the user may have zoomed in
 * elsewhere. The zoom stays.
 */
export function bringIntoSight(cell: Cell, record: VolumeResultRecord, panels: readonly Box[] = []): void {
  const view = cellView(cell.viewportId)
  const place = placeOfSaved(cell, record)
  const line = lineOnScreen(cell, record)
  const onScreen = place && 'point' in place ? view?.placeOf(place.point.position) : line && view?.placeOfPixel(...pointWithin(line))
  if (onScreen) view!.bringIntoSight(onScreen, panels)
}
