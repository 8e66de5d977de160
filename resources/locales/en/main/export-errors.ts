export const exportErrors = {
  sessionNotFound: 'Export session not found',
  noFramesArchive: 'No frames to archive',
  noFramesEncode: 'No frames to encode',
  videoRecordingFailed: 'Video recording failed',
  driveFull: 'There is not enough free space on the drive. Make room there or choose another one.',
  notWritable: 'The file could not be saved there. The folder may be read-only, or the file open in another program. Choose another place.',
  folderGone: 'The folder or its drive is no longer there. Choose another place.',
  saveFailed: 'The file could not be saved. Choose another place and try again.',
  temporaryFiles: 'The temporary files of the export could not be written. Make room on the drive with the system\'s temporary folder, then export again.',
} as const
