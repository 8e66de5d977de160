import { beforeEach, expect, it, vi } from 'vitest'
import { addCustomWindowPreset, loadCustomWindowPresets, removeCustomWindowPreset } from './ct-window-presets.ts'

/**
 * Must equal the key inside the module, which does not export it.
 */
const KEY = 'orvelle.ctWindowPresets.custom.v1'

beforeEach(() => {
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  })
})

const brain = { wl: 40, ww: 80 }
/**
 * Exactly as many presets as the module allows, so one more is too many.
 */
const full = Array.from({ length: 12 }, (_, index) => ({ id: `custom-${index}`, name: `Window ${index}`, ...brain }))

// In the mixed list, a width of 0, a level given as text and a missing name each drop their entry,
// and only `full[2]` is left.
it.each([
  ['text that is no list', '{"id":1}', []],
  ['damaged text', '[{', []],
  ['entries that are no presets', JSON.stringify([null, 7, { ...full[0], ww: 0 }, { ...full[1], wl: '40' }, { id: 'a', ...brain }, full[2]]), [full[2]]],
  ['too many', JSON.stringify([...full, { ...full[0], id: 'one too many' }]), full],
])('reads past %s', (_, text, presets) => {
  localStorage.setItem(KEY, text)
  expect(loadCustomWindowPresets()).toEqual(presets)
})

// `Math.round` takes -40.5 up to -40. The width 0.2 rounds to 0 and is lifted to 1, since loading
// drops a width of 0.
it('saves windows in whole numbers, never so narrow that the next start would drop them', () => {
  const first = addCustomWindowPreset([], ' Stroke ', { wl: 39.6, ww: 400.4 }).presets
  const { presets } = addCustomWindowPreset(first, 'Dose', { wl: -40.5, ww: 0.2 })
  expect(presets).toMatchObject([{ name: 'Stroke', wl: 40, ww: 400 }, { name: 'Dose', wl: -40, ww: 1 }])
  expect(loadCustomWindowPresets()).toEqual(presets)
  expect(removeCustomWindowPreset(presets, first[0]!.id)).toEqual(presets.slice(1))
  expect(loadCustomWindowPresets()).toEqual(presets.slice(1))
})

// The first row breaks two rules and shows that the name is checked before the limit.
// `full.slice(1)` leaves room for one more, so the third row gets as far as the comparison of
// names.
it.each([
  ['  ', full, 'nameRequired'],
  ['New', full, 'maxReached'],
  [' window 3', full.slice(1), 'duplicateName'],
  ['IŞIK', [{ id: 'a', name: 'Işık', ...brain }], 'duplicateName'],
])('refuses "%s" and stores nothing', (name, presets, error) => {
  expect(addCustomWindowPreset(presets, name, brain)).toEqual({ presets, error })
  expect(localStorage.getItem(KEY)).toBeNull()
})
