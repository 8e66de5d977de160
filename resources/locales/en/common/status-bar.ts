export const statusBar = {
  ready: 'Ready',
  scanning: 'Opening…',
  error: 'Could not be opened',
  indexed: 'Patients: {{patients}} · Studies: {{studies}} · Series: {{series}} · Images: {{frames}}',
  footer: 'Not for diagnosis',
  creator: 'Orvelle',
  creatorRole: 'Free DICOM viewer',
  creatorTitle: 'About Orvelle',
} as const
