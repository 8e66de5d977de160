import { useId, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, Dialog } from '../../ui/index.ts'
import { answerCloseRating } from './close-rating.ts'
import styles from './close-rating-modal.module.css'
import { COMMENT_MAX_LENGTH, normalizeComment } from './rating-action.ts'
import { Stars } from './stars.tsx'

/** Whatever the user answers, the window closes. */
export function CloseRatingModal() {
  const { t } = useTranslation()
  const commentId = useId()
  const [stars, setStars] = useState<number>()
  const [comment, setComment] = useState('')
  const later = () => void answerCloseRating({ kind: 'later' })
  return (
    <Dialog
      title={t('closeRating.title')}
      describedBy="close-rating-text"
      onClose={later}
      closesOnBackdrop={false}
      actions={
        <>
          <Button look="quiet" onClick={() => void answerCloseRating({ kind: 'never' })}>
            {t('closeRating.never')}
          </Button>
          <Button onClick={later}>{t('closeRating.close')}</Button>
          <Button look="primary" disabled={stars === undefined} onClick={() => void answerCloseRating({ kind: 'submit', stars, comment })}>
            {t('closeRating.send')}
          </Button>
        </>
      }
    >
      <p id="close-rating-text">{t('closeRating.subtitle')}</p>
      <div className={styles.stars}>
        <Stars label={t('closeRating.starsLabel')} nameOf={(count) => t('closeRating.starAria', { count })} value={stars} onChange={setStars} />
      </div>
      <label htmlFor={commentId}>{t('closeRating.commentLabel')}</label>
      <textarea
        id={commentId}
        rows={4}
        maxLength={COMMENT_MAX_LENGTH}
        placeholder={t('closeRating.commentPlaceholder')}
        className={styles.comment}
        value={comment}
        onChange={({ target }) => setComment(target.value.slice(0, COMMENT_MAX_LENGTH))}
      />
      <p className={styles.foot}>
        <span>{t('closeRating.noPhi')}</span>
        <span>
          {normalizeComment(comment).length}/{COMMENT_MAX_LENGTH}
        </span>
      </p>
    </Dialog>
  )
}
