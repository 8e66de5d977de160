/**
 * Holds the messages for exports that fail. Just `captureSliceFailed` takes a value, `index`; two
 * others also tell the user what to do next, namely wait or choose WebM.
 */
export const exportErrors = {
  captureFrameFailed: 'Failed to capture frame',
  captureSliceFailed: 'Failed to capture slice {{index}}',
  captureViewportFailed: 'Failed to capture viewport',
  layoutSnapshotNotReady: 'Some viewports are still loading. Wait a moment and try again.',
  mp4Unsupported: 'This computer cannot create MP4 files. Save as WebM instead.',
  noFramesArchive: 'No frames to archive',
  noFramesEncode: 'No frames to encode',
  noSlices: 'No slices to export',
  sessionNotFound: 'Export session not found',
  unknownKind: 'Unknown export kind',
  videoRecordingFailed: 'Video recording failed',
} as const
