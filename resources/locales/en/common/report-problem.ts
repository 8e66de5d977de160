export const reportProblem = {
  title: 'Report a problem',
  body: 'Write to us what happened and what you expected. Please send no images and no patient information.',
  copy: 'Copy address',
  copied: 'Copied',
  close: 'Close',
  mailSubject: 'Orvelle: problem report',
  mailBody: 'What happened?\n\n\nWhat did you expect?\n\n\nPlease send no images and no patient information.\n\nOrvelle {{version}}, {{os}}',
} as const
