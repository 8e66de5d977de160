export const overlays = {
  patientId: 'Kimlik: {{id}}',
  imageIndex: 'Im: {{index}}/{{total}}',
  seriesIndex: 'Se: {{number}}',
  slice: 'Kesit {{index}} / {{total}}',
  sliceThickness: ' · {{thick}} mm',
  wlWw: 'PS: {{wl}} · PG: {{ww}}',
  matrix: '{{cols}} × {{rows}}',
  pixelSpacing: '{{x}} × {{y}} mm/px',
  ultrasoundUncalibrated: 'Kalibrasyonsuz — ölçümler piksel cinsinden',
  modalitySeries: '{{modality}} · {{series}}',
} as const
