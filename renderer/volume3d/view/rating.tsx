import { FeatureRatingButton, FeatureRatingCard, useFeatureRatingPrompt } from '../../dialogs/index.ts'
import styles from './volume3d-view.module.css'

const FEATURE = '3d'

/** Asks from time to time how the user likes the view, and has a button to say so unasked. */
export function Rating({ isMr }: { readonly isMr: boolean }) {
  const { open, source, onAction } = useFeatureRatingPrompt({ feature: FEATURE, active: true, modality: isMr ? 'MR' : 'CT' })
  return (
    <>
      <FeatureRatingButton feature={FEATURE} className={styles.rating} />
      {open && <FeatureRatingCard feature={FEATURE} source={source} onAction={onAction} />}
    </>
  )
}
