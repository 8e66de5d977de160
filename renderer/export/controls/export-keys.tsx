import { useKeys } from '../../ui/index.ts'
import { copyImage } from '../../viewer/index.ts'
import { useActiveImages, useHasImages } from '../job/exportable.ts'
import { takeSnapshot } from '../run/exports.ts'

/** What is typed in a field counts, as it does when a press of the button takes the focus from it. */
async function afterField(act: () => Promise<void>): Promise<void> {
  const field = document.activeElement
  if (field instanceof HTMLInputElement) {
    field.blur()
    field.focus()
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
  }
  await act()
}

/** The shortcuts for copying and snapshots. */
export function ExportKeys(): null {
  const canCopy = useActiveImages() !== undefined
  const canTakeSnapshot = useHasImages()
  useKeys('window', {
    ...(canCopy && { copyImage: () => void afterField(copyImage) }),
    ...(canTakeSnapshot && { snapshot: () => void afterField(takeSnapshot) }),
  })
  return null
}
