export const exportProgress = {
  cancel: 'Cancel',
  capturing: 'Capturing image…',
  capturingSlice: 'Capturing slice {{current}} of {{total}}',
  encodingVideo: 'Writing video, slice {{current}} of {{total}}',
  layoutSnapshot: 'Composing the layout image…',
  layoutSnapshotStep: 'Capturing viewport {{current}} of {{total}}',
  modalHint: 'Keep this window open until the export is done.',
  modalTitle: 'Exporting',
  takeSnapshot: 'Taking snapshot…',
  waitingForScan: 'Waiting until the whole series has been found…',
  percent: '{{percent}}%',
  saving: 'Saving…',
} as const
