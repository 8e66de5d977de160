import { suggestRange } from '../../../../workers/lesions/growing/suggested-range.ts'
import { imageValues } from '../../../imaging/index.ts'
import type { Cell } from '../../../viewer/index.ts'
import { imageOnScreen, placeAt } from '../../draw/place.ts'
import { tell, tellSet, wizardOf, type Flow } from '../run/flow.ts'

/**
 * Makes the pixel under the pointer the seed. The user may scroll while the range is worked out, and is then led back to the seed.
 * Nothing happens beside the image.
 */
export async function pickSeed(flow: Flow, pointer: Pick<PointerEvent, 'clientX' | 'clientY'>, { goTo }: Pick<Cell, 'goTo'>): Promise<void> {
  const place = placeAt(flow.cell, pointer)
  if (!place) return
  try {
    const plane = await imageValues(place.imageId)
    if (wizardOf(flow).busy !== 'picking') return
    if (!plane) return tell(flow, { type: 'failed', error: 'noGreys' })
    const [x, y] = place.at
    const [column, row] = [Math.floor(x), Math.floor(y)]
    if (column < 0 || row < 0 || column >= plane.columns || row >= plane.rows) return
    const value = plane.values[row * plane.columns + column]!
    tellSet(flow, { type: 'seedPicked', seed: { image: place.uid, x, y, value }, range: suggestRange(plane, column, row) })
    await goTo({ imageId: place.imageId })
  } catch {
    tell(flow, { type: 'failed', error: 'loadFailed' })
  }
}

/** Suggests a range again, for the place of the seed on the slice that is shown now. */
export async function suggestAgain(flow: Flow): Promise<void> {
  const { seed } = wizardOf(flow)
  const shown = imageOnScreen(flow.cell)
  const plane = shown && (await imageValues(shown.imageId))
  if (seed && plane) tell(flow, { type: 'rangeSuggested', range: suggestRange(plane, Math.floor(seed.x), Math.floor(seed.y)) })
}
