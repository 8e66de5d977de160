import { useKeys } from '../../ui/index.ts'
import { useActiveImages, useHasImages } from '../job/exportable.ts'
import { copyImage, takeSnapshot } from '../run/exports.ts'

/**
 * The shortcuts for copying and snapshots. A dialog switches off the shortcuts of the window, so a dialog in which they
 * should work contains this component too.
 */
export function ExportKeys(): null {
  const canCopy = useActiveImages() !== undefined
  const canTakeSnapshot = useHasImages()
  useKeys('window', {
    ...(canCopy && { copyImage: () => void copyImage() }),
    ...(canTakeSnapshot && { snapshot: () => void takeSnapshot() }),
  })
  return null
}
