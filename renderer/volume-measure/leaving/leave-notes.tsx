import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import type { StoreApi } from 'zustand/vanilla'
import { Notice } from '../../ui/index.ts'
import { isOnScreenOnly, type LeftCells, type Unsaved } from './unsaved-in.ts'
import { WhyLeft } from './why-left.tsx'

type LeaveNotesProps = {
  readonly leaving: LeftCells
  /** The lesions that could not be saved after the user has asked for it. */
  readonly unsaved: StoreApi<readonly Unsaved[]>
}

/** What the user should know before he saves lesions, and why some are left. */
export function LeaveNotes({ leaving, unsaved }: LeaveNotesProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const left = useStore(unsaved)
  return (
    <>
      {isOnScreenOnly(leaving) && <Notice tone="warning">{t('result.notRemembered')}</Notice>}
      {left.map((each) => <WhyLeft key={each.lesion.id} {...each} />)}
    </>
  )
}
