import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import type { StoreApi } from 'zustand/vanilla'
import type { VolumeStoreError } from '#shared/lesions/volume-records.ts'
import { Notice } from '../../ui/index.ts'
import { notStored, type LeftCells, type Unsaved } from './unsaved-in.ts'
import { WhyLeft } from './why-left.tsx'

export type Outcome = {
  /** The lesions that could not be saved after the user has asked for it. */
  readonly left: readonly Unsaved[]
  /** Why the user's measurements cannot be stored on this computer. */
  readonly refused?: VolumeStoreError | undefined
}

type LeaveNotesProps = { readonly leaving: LeftCells; readonly outcome: StoreApi<Outcome> }

/** What the user should know before he saves lesions, and why some are left. */
export function LeaveNotes({ leaving, outcome }: LeaveNotesProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const { left, refused } = useStore(outcome)
  // "Save" would keep some of the lesions only until the window closes, unless the user allows to store them.
  const isOnScreenOnly = notStored(leaving).length > 0
  return (
    <>
      {isOnScreenOnly && <Notice tone="warning">{t(leaving.isClosing ? 'unsaved.switchesOn' : 'result.notRemembered')}</Notice>}
      {refused && <Notice tone="error">{t(`result.saveError.${refused}`)}</Notice>}
      {left.map((unsaved) => <WhyLeft key={unsaved.lesion.id} {...unsaved} />)}
    </>
  )
}
