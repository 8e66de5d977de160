import { showNotice } from '../../session/index.ts'
import { useKeys } from '../../ui/index.ts'
import { copyImage } from '../../viewer/index.ts'
import { useActiveImages, useHasImages } from '../job/exportable.ts'
import { takeSnapshot } from '../run/exports.ts'

/** The shortcuts for copying and snapshots. */
export function ExportKeys(): null {
  const canCopy = useActiveImages() !== undefined
  const canTakeSnapshot = useHasImages()
  useKeys('window', {
    // Without a word, the user would paste what was copied before, which may be another patient's.
    copyImage: () => void (canCopy ? copyImage() : showNotice((t) => t('copyImage.nothing'))),
    ...(canTakeSnapshot && { snapshot: () => void takeSnapshot() }),
  })
  return null
}
