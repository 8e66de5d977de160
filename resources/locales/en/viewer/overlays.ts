export const overlays = {
  patientId: 'ID: {{id}}',
  imageIndex: 'Im: {{index}}/{{total}}',
  seriesIndex: 'Se: {{number}}',
  slice: 'Slice {{index}} / {{total}}',
  sliceThickness: ' · {{thick}} mm',
  wlWw: 'WL: {{wl}} · WW: {{ww}}',
  matrix: '{{cols}} × {{rows}}',
  pixelSpacing: '{{x}} × {{y}} mm/px',
  ultrasoundUncalibrated: 'Uncalibrated — measurements are in pixels',
  modalitySeries: '{{modality}} · {{series}}',
} as const
