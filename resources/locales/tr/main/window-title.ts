/** By the kind of window. */
export const windowTitle = {
  mpr: 'MPR — Orvelle',
  volume3d: '3B — Orvelle',
  segmentation: 'Segmentasyon — Orvelle',
  curvedMpr: 'Eğrisel MPR — Orvelle',
} as const
