import { flipped, rangeFromWindow, rotatedBy, type Presentation } from '../../imaging/index.ts'
import type { LoadedPresentation } from './presentations.ts'

/** Window, rotation and flip of a saved presentation. */
type SavedLook = Partial<Pick<Presentation, 'range'>> & Pick<Presentation, 'rotation' | 'mirrored'>

/** A file first rotates the image and then mirrors it. */
export function savedLook({ voi, rotation, flipHorizontal }: Pick<LoadedPresentation, 'voi' | 'rotation' | 'flipHorizontal'>): SavedLook {
  const turned = rotatedBy({ rotation: 0, mirrored: false }, rotation)
  return {
    ...(flipHorizontal ? flipped(turned, 'horizontal') : turned),
    ...(voi && { range: rangeFromWindow({ wl: voi.windowCenter, ww: voi.windowWidth }) }),
  }
}
