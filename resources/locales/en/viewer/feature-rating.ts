export const featureRating = {
  title: {
    '3d': 'How was the 3D volume view?',
    volume_measure: 'How was the volume measurement?',
  },
  subtitle: 'Your feedback matters a lot to us; we are improving 3D together with you.',
  button: {
    '3d': 'Tell us what you think of the 3D volume — it matters a lot to us',
    volume_measure: 'Tell us what you think of volume measurement — it matters a lot to us',
  },
  starsLabel: 'Rating',
  starAria_one: '{{count}} star',
  starAria_other: '{{count}} stars',
  commentLabel: 'Comment',
  commentPlaceholder: 'Optional: what did you like, what should we fix?',
  privacy: 'Only your rating and the comment you type are sent; no images, patient information or file paths. Do not put patient information in the comment.',
  send: 'Send',
  later: 'Later',
  never: "Don't show again",
  close: 'Close',
} as const
