import type { ExportSettings } from '#shared/windows/export-settings.ts'

/** The settings after the user has changed one of them. Labels, which may name the patient, go when he wants none named. */
export function changeSettings<Field extends keyof ExportSettings>(
  settings: ExportSettings,
  field: Field,
  value: ExportSettings[Field],
): ExportSettings {
  const changed = { ...settings, [field]: value }
  return field === 'anonymize' && value ? { ...changed, includeLabels: false } : changed
}
