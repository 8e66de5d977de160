export const statusBar = {
  ready: 'Ready',
  scanning: 'Opening…',
  error: 'Opening failed',
  indexed: 'Patients: {{patients, number}} · Studies: {{studies, number}} · Series: {{series, number}} · Images: {{frames, number}}',
  footer: 'Not for diagnosis',
  creator: 'Orvelle',
  creatorRole: 'Free DICOM viewer',
  creatorTitle: 'About Orvelle',
} as const
