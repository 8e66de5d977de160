/**
 * Holds the texts of the rating dialog. i18next picks `starAria_one` or `starAria_other` by
 * `count`: 1 gives “1 star”, 4 gives “4 stars”.
 */
export const closeRating = {
  title: 'How do you like Orvelle?',
  subtitle: 'One click helps us to make it better.',
  starsLabel: 'Rating',
  starAria_one: '{{count}} star',
  starAria_other: '{{count}} stars',
  commentLabel: 'Comment (optional)',
  commentPlaceholder: 'What did you like, what is missing?',
  noPhi: 'Please write no patient information.',
  send: 'Send',
  never: "Don't ask again",
  close: 'Not now',
} as const
