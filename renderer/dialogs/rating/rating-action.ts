import { MAX_RATING_COMMENT_CHARS } from '#shared/settings/limits.ts'

/** The possible answers of a user who is asked for a rating. */
export type RatingAction =
  | { readonly kind: 'submit'; readonly stars: number | undefined; readonly comment: string }
  | { readonly kind: 'later' | 'never' }

export const normalizeComment = (comment: string): string => comment.trim().slice(0, MAX_RATING_COMMENT_CHARS)
