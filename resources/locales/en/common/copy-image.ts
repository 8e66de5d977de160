/**
 * Holds the messages about copying or saving an image, including what the copy leaves out and
 * which patient details may still be in it.
 */
export const copyImage = {
  success: 'Paste it into a message or a document.',
  failed: 'The image could not be copied. Wait until it is shown, then try again.',
  nothing: 'Nothing was copied, since no image is shown here.',
  modalTitleSuccess: 'Image copied',
  saved: 'Image saved.',
  leavesOut: 'Arrows and words are left out of it. To include them, use “Export”.',
  mayName: 'Text that is part of the image itself, such as the patient’s name, is still in it. Check it before you pass it on.',
  modalTitleFailed: 'Not copied',
} as const
