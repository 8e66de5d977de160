import { useKeys } from '../../ui/index.ts'
import { copyImage } from '../../viewer/index.ts'
import { useActiveImages, useHasImages } from '../job/exportable.ts'
import { takeSnapshot } from '../run/exports.ts'

/** While a check box or a slider has the focus, the keys are left to it, as they are to a text. */
const unlessInField = (act: () => Promise<void>) => () => {
  if (!(document.activeElement instanceof HTMLInputElement)) void act()
}

/** The shortcuts for copying and snapshots. */
export function ExportKeys(): null {
  const canCopy = useActiveImages() !== undefined
  const canTakeSnapshot = useHasImages()
  useKeys('window', {
    ...(canCopy && { copyImage: unlessInField(copyImage) }),
    ...(canTakeSnapshot && { snapshot: unlessInField(takeSnapshot) }),
  })
  return null
}
