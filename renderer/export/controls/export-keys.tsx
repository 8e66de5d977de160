import { useKeys } from '../../ui/index.ts'
import { useActiveImages, useHasImages } from '../job/exportable.ts'
import { copyImage, takeSnapshot } from '../run/exports.ts'

/** The shortcuts hold in the window, and in each dialog that has this among its content. */
export function ExportKeys(): null {
  const canCopy = useActiveImages() !== undefined
  const canTakeSnapshot = useHasImages()
  useKeys('window', {
    ...(canCopy && { copyImage: () => void copyImage() }),
    ...(canTakeSnapshot && { snapshot: () => void takeSnapshot() }),
  })
  return null
}
