import { useTranslation } from 'react-i18next'
import { Button } from '../../ui/index.ts'
import styles from './cards.module.css'

type DeleteQuestionProps = { readonly onDelete: () => void; readonly onKeep: () => void }

/** The two answers to the question whether to delete something. They stand beside it. */
export function DeleteQuestion({ onDelete, onKeep }: DeleteQuestionProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.lesions' })
  return (
    <div className={styles.answers}>
      <Button variant="danger" autoFocus onClick={onDelete}>{t('deleteYes')}</Button>
      <Button onClick={onKeep}>{t('deleteNo')}</Button>
    </div>
  )
}
