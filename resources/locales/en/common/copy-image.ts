export const copyImage = {
  success: 'Paste it into a message or a document.',
  failed: 'The image could not be copied. Wait until it is shown, then try again.',
  modalTitleSuccess: 'Image copied',
  modalTitleFailed: 'Not copied',
} as const
