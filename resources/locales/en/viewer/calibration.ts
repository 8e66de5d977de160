export const calibration = {
  title: 'Calibrate measurements',
  prompt: 'Line drawn: {{measured}} {{unit}}. Enter the real length:',
  mmLabel: 'Real length (mm)',
  invalidMm: 'Enter a positive number in millimeters.',
  close: 'Close',
  cancel: 'Cancel',
  apply: 'Apply',
} as const
