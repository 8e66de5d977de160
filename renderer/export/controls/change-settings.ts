import type { ExportSettings } from '#shared/windows/export-settings.ts'

/**
 * Changes one of the settings. Choosing an anonymous export also switches off the labels, since they may name the
 * patient.
 */
export function changeSettings<Field extends keyof ExportSettings>(
  settings: ExportSettings,
  field: Field,
  value: ExportSettings[Field],
): ExportSettings {
  const changed = { ...settings, [field]: value }
  return field === 'anonymize' && value ? { ...changed, includeLabels: false } : changed
}

export type ChoicesProps = {
  readonly settings: ExportSettings
  /** Answers the function that changes one of the settings. */
  readonly set: <Field extends keyof ExportSettings>(field: Field) => (value: ExportSettings[Field]) => void
}
