/** What the user answers when asked for a rating. */
export type RatingAction =
  | { readonly kind: 'submit'; readonly stars: number | undefined; readonly comment: string }
  | { readonly kind: 'later' | 'never' }

export const COMMENT_MAX_LENGTH = 500

export const normalizeComment = (comment: string): string => comment.trim().slice(0, COMMENT_MAX_LENGTH)
