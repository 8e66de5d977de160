/** Windows for CT, whose values mean the same on every scanner. Four are built in, and the user can save others. */
import type { VoiWindow } from '#shared/windows/window-records.ts'
import { writeStored } from '../../ui/index.ts'

export const BUILTIN_CT_WINDOW_PRESETS = [
  { id: 'lung', wl: -600, ww: 1500 },
  { id: 'bone', wl: 400, ww: 1800 },
  { id: 'brain', wl: 40, ww: 80 },
  { id: 'abdomen', wl: 40, ww: 400 },
] as const

type CustomWindowPreset = VoiWindow & { readonly id: string; readonly name: string }

export const MAX_CUSTOM_WINDOW_PRESETS = 12

const STORAGE_KEY = 'orvelle.ctWindowPresets.custom.v1'

function isPreset(entry: unknown): entry is CustomWindowPreset {
  const { id, name, wl, ww } = (entry ?? {}) as Partial<Record<keyof CustomWindowPreset, unknown>>
  return typeof id === 'string' && typeof name === 'string' && typeof wl === 'number' && typeof ww === 'number' && ww > 0
}

export function loadCustomWindowPresets(): readonly CustomWindowPreset[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) || '[]')
    return Array.isArray(stored) ? stored.filter(isPreset).slice(0, MAX_CUSTOM_WINDOW_PRESETS) : []
  } catch {
    return []
  }
}

const persistCustomWindowPresets = (presets: readonly CustomWindowPreset[]) =>
  writeStored(STORAGE_KEY, JSON.stringify(presets.slice(0, MAX_CUSTOM_WINDOW_PRESETS)))

/** In Turkish, "IŞIK" is "ışık" in small letters, in other languages "işik". */
const isSameName = (one: string, other: string) => ['en', 'tr'].some((language) => one.toLocaleLowerCase(language) === other.toLocaleLowerCase(language))

type AddedPreset = {
  readonly presets: readonly CustomWindowPreset[]
  readonly error?: 'nameRequired' | 'maxReached' | 'duplicateName'
}

export function addCustomWindowPreset(presets: readonly CustomWindowPreset[], typedName: string, { wl, ww }: VoiWindow): AddedPreset {
  const name = typedName.trim()
  if (!name) return { presets, error: 'nameRequired' }
  if (presets.length >= MAX_CUSTOM_WINDOW_PRESETS) return { presets, error: 'maxReached' }
  if (presets.some((preset) => isSameName(preset.name, name))) return { presets, error: 'duplicateName' }
  const id = `custom-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`
  // A narrow window may round to a width of 0, which the next start would take for damaged and drop.
  const added = [...presets, { id, name, wl: Math.round(wl), ww: Math.max(1, Math.round(ww)) }]
  persistCustomWindowPresets(added)
  return { presets: added }
}

export function removeCustomWindowPreset(presets: readonly CustomWindowPreset[], id: string): readonly CustomWindowPreset[] {
  const left = presets.filter((preset) => preset.id !== id)
  persistCustomWindowPresets(left)
  return left
}
