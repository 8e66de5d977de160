export const exportErrors = {
  sessionNotFound: 'Export session not found',
  noFramesArchive: 'No frames to archive',
  noFramesEncode: 'No frames to encode',
  videoRecordingFailed: 'Video recording failed',
} as const
