import { flipped, rangeFromWindow, rotatedBy, type Presentation } from '../../imaging/index.ts'
import type { LoadedPresentation } from './presentations.ts'

/** What a saved presentation says of the way in which an image is looked at. */
type SavedLook = Partial<Pick<Presentation, 'range'>> & Pick<Presentation, 'rotation' | 'mirrored'>

/** Files say how far an image is rotated first, and whether it is mirrored then. */
export function savedLook({ voi, rotation, flipHorizontal }: Pick<LoadedPresentation, 'voi' | 'rotation' | 'flipHorizontal'>): SavedLook {
  const turned = rotatedBy({ rotation: 0, mirrored: false }, rotation)
  return {
    ...(flipHorizontal ? flipped(turned, 'horizontal') : turned),
    ...(voi && { range: rangeFromWindow({ wl: voi.windowCenter, ww: voi.windowWidth }) }),
  }
}
