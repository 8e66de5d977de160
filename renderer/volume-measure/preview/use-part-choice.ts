import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { keepParts } from '../body/lesion-parts.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'
import type { useLesionShapes } from './use-lesion-shapes.ts'

export type PartAction = 'remove' | 'keepOnly'

type Parts = Pick<ReturnType<typeof useLesionShapes>, 'found' | 'views'>

/** The user selects one of the parts of a lesion, and removes it or all others. */
export function usePartChoice(cell: MeasuredCell, lesionId: string, { found, views }: Parts, onChosen?: (action: PartAction) => void) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const [selected, setSelected] = useState<number>()
  const [note, setNote] = useState<string>()
  return {
    /** The index of the selected part. */
    selected,
    /** What has come of the last choice, in words. */
    note,
    /** Selecting the same part again ends the selection. */
    select(index: number | undefined) {
      setSelected(index === selected ? undefined : index)
      setNote(undefined)
    },
    choose(action: PartAction) {
      const chosen = views[selected ?? -1]?.parts
      if (!found || !chosen) return
      const kept = action === 'keepOnly' ? chosen : found.parts.filter((part) => !chosen.includes(part))
      const isDone = keepParts(cell, lesionId, found, kept)
      setSelected(undefined)
      setNote(isDone ? t(`parts.${action === 'remove' ? 'removed' : 'keptOnly'}`) : t('slice.keepLargestChanged'))
      if (isDone) onChosen?.(action)
    },
  }
}
