/*
 * Draws the card that asks for a rating of one feature, and the button that calls it up from a
 * panel. The card holds stars and comment as local state until the user answers, and hands each
 * answer to `onAction`; it neither stores nor reports anything itself. The button does not touch
 * the card: it sends a window event that names the feature, and useFeatureRatingPrompt, which
 * listens for it, sets the state that opens the card.
 */
import { MessageSquareHeart, X } from 'lucide-react'
import { useEffect, useEffectEvent, useId, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { MAX_RATING_COMMENT_CHARS } from '#shared/settings/limits.ts'
import type { RatedFeature } from '../../analytics/index.ts'
import { Button, IconButton, pushEscape, tooltip } from '../../ui/index.ts'
import styles from './feature-rating-card.module.css'
import { FEATURE_RATING_OPEN_EVENT, type RatedUse } from './feature-rating.ts'
import type { RatingAction } from './rating-action.ts'
import { Stars } from './stars.tsx'

/**
 * The card cannot hide itself. Whoever renders it must take it away when `onAction` is called.
 */
type FeatureRatingCardProps = Pick<RatedUse, 'feature' | 'source'> & { readonly onAction: (action: RatingAction) => void }

/** Asks for a rating of one feature. The card stands in a corner, where it keeps nobody from working. */
export function FeatureRatingCard({ feature, source, onAction }: FeatureRatingCardProps) {
  const { t } = useTranslation('viewer')
  const titleId = useId()
  const [stars, setStars] = useState<number>()
  const [comment, setComment] = useState('')
  // An effect event sees the `onAction` of the latest render, so the effect below can run once on
  // mount without calling an outdated one.
  const later = useEffectEvent(() => onAction({ kind: 'later' }))
  // What pushEscape returns serves as the cleanup of the effect. Escape gives the same answer as
  // the cross in the header.
  useEffect(() => pushEscape(() => later()), [])
  // Stars alone or a comment alone can be sent. Undefined stars with a comment of two spaces count
  // as empty and disable the send button.
  const isEmpty = stars === undefined && comment.trim() === ''
  // Only a card that came up by itself offers "never". In the other case the middle button reads
  // as closing, but still answers "later".
  const isAsked = source === 'auto'
  return (
    <aside role="dialog" aria-labelledby={titleId} className={styles.card} data-feature={feature}>
      <header>
        <h2 id={titleId}>{t(`featureRating.title.${feature}`)}</h2>
        <IconButton label={t('featureRating.close')} icon={<X />} onClick={() => onAction({ kind: 'later' })} />
      </header>
      <p>{t('featureRating.subtitle')}</p>
      <Stars label={t('featureRating.starsLabel')} nameOf={(count) => t('featureRating.starAria', { count })} value={stars} onChange={setStars} />
      <textarea
        rows={3}
        aria-label={t('featureRating.commentLabel')}
        placeholder={t('featureRating.commentPlaceholder')}
        value={comment}
        onChange={({ target }) => setComment(target.value.slice(0, MAX_RATING_COMMENT_CHARS))}
      />
      <p className={styles.small}>{t('featureRating.privacy')}</p>
      <footer>
        {isAsked && (
          <Button variant="quiet" className={styles.never ?? ''} onClick={() => onAction({ kind: 'never' })}>
            {t('featureRating.never')}
          </Button>
        )}
        <Button onClick={() => onAction({ kind: 'later' })}>{t(isAsked ? 'featureRating.later' : 'featureRating.close')}</Button>
        <Button variant="primary" disabled={isEmpty} onClick={() => onAction({ kind: 'submit', stars, comment })}>
          {t('featureRating.send')}
        </Button>
      </footer>
    </aside>
  )
}

type FeatureRatingButtonProps = { readonly feature: RatedFeature; readonly className?: string; readonly onOpen?: () => void }

/** Opens the rating card of the feature in whose panel the button stands. */
export function FeatureRatingButton({ feature, className = '', onOpen }: FeatureRatingButtonProps) {
  const { t } = useTranslation('viewer')
  // dispatchEvent runs its listeners before it returns, so the card's state has been set when
  // `onOpen` is called. The hook listens only while its feature is active; otherwise it does not
  // hear the event.
  const open = () => {
    window.dispatchEvent(new CustomEvent(FEATURE_RATING_OPEN_EVENT, { detail: feature }))
    onOpen?.()
  }
  const text = t(`featureRating.button.${feature}`)
  return (
    <Button variant="quiet" icon={<MessageSquareHeart />} className={`${styles.open} ${className}`} onClick={open} {...tooltip(text)}>
      {text}
    </Button>
  )
}
