/**
 * Holds the English texts for opening a disc, with the failures under `errors` keyed by codes in
 * capitals, each saying what happened or what to do.
 */
export const cd = {
  /** For Linux, where the host knows no drives. */
  opensAsFolder: 'On Linux a disc opens like a folder: press “Open folder” and choose the disc.',
  errors: {
    NO_DISC: 'No CD/DVD was found. Insert a disc and try again.',
    NO_DICOM: 'No DICOM file was found on this disc.',
    CANCELED: 'Opening the CD/DVD was cancelled.',
    READ_ERROR: 'The disc could not be read. It may have been ejected or be unreadable.',
    CD_IN_USE: 'Another Orvelle window is still reading its disc. Try again when it is done.',
  },
} as const
