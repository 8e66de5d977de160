export const firstLaunch = {
  privacyTitle: 'Your images stay with you',
  privacyBullets: [
    'Images are opened on <strong>this computer</strong> and never uploaded.',
    'You need <strong>no account</strong> and no internet connection.',
    'Anonymous usage statistics may be sent, <strong>never patient data</strong>, file names or measured values.',
  ],
  disclaimer: 'Orvelle is <strong>not a certified medical device</strong>. Do not use it for diagnosis or treatment decisions; ask your doctor about what you see.',
  eulaNotice: 'By continuing you accept that you use Orvelle at your own responsibility.',
  accept: 'I understand, continue',
} as const
