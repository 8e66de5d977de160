import { FeatureRatingCard, useFeatureRatingPrompt } from '../../dialogs/index.ts'

/**
 * Asks from time to time how the user likes the view. The card must stand beside the picture in the page, not within it,
 * since the picture takes every press and drag for itself.
 */
export function Rating({ isMr }: { readonly isMr: boolean }) {
  const { open, source, onAction } = useFeatureRatingPrompt({ feature: '3d', active: true, modality: isMr ? 'MR' : 'CT' })
  return open && <FeatureRatingCard feature="3d" source={source} onAction={onAction} />
}
