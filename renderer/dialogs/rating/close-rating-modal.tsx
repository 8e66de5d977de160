import { useId, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { MAX_RATING_COMMENT_CHARS } from '#shared/settings/limits.ts'
import { Button, Dialog } from '../../ui/index.ts'
import { answerCloseRating } from './close-rating.ts'
import styles from './close-rating-modal.module.css'
import { normalizeComment } from './rating-action.ts'
import { Stars } from './stars.tsx'

/** Asks for a rating while the window is closing. Whatever the user answers, the window then closes. */
export function CloseRatingModal() {
  const { t } = useTranslation()
  const commentId = useId()
  const [stars, setStars] = useState<number>()
  const [comment, setComment] = useState('')
  const later = () => answerCloseRating({ kind: 'later' })
  return (
    <Dialog
      title={t('closeRating.title')}
      describedBy="close-rating-text"
      onClose={later}
      closesOnBackdrop={false}
      actions={
        <>
          <Button variant="quiet" onClick={() => answerCloseRating({ kind: 'never' })}>
            {t('closeRating.never')}
          </Button>
          <Button onClick={later}>{t('closeRating.close')}</Button>
          <Button variant="primary" disabled={stars === undefined} onClick={() => answerCloseRating({ kind: 'submit', stars, comment })}>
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
        maxLength={MAX_RATING_COMMENT_CHARS}
        placeholder={t('closeRating.commentPlaceholder')}
        className={styles.comment}
        value={comment}
        onChange={({ target }) => setComment(target.value.slice(0, MAX_RATING_COMMENT_CHARS))}
      />
      <p className={styles.count}>
        {normalizeComment(comment).length}/{MAX_RATING_COMMENT_CHARS}
      </p>
      <p className={styles.foot}>{t('closeRating.noPhi')}</p>
    </Dialog>
  )
}
