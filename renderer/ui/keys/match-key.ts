/** Finds out which shortcut a key press means. It means none where the focused control uses the key itself. */
import { keysOf, type KeyName, type KeyScope } from './keys.ts'
import { isTypingTarget } from './typing-target.ts'

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

/** All names that the table of keys may have for a press. */
export function pressNames({ key, code, ctrlKey, metaKey, altKey, shiftKey }: KeyPress): readonly string[] {
  const command = ctrlKey || metaKey ? 'Ctrl+' : ''
  // Some keyboard layouts write signs with Ctrl and Alt together.
  const held = command + (altKey && !command ? 'Alt+' : '') + (shiftKey ? 'Shift+' : '')
  if (key === ' ') return [`${held}Space`]
  if (key.length > 1) return [held + key]
  if (/^[a-z]$/i.test(key)) return [held + key.toUpperCase()]
  // A sign already implies whether Shift is held, or on a Mac Option. Where the keyboard writes another script, a letter is known by the
  // position of its key.
  return [command + key, held + code.replace(/^Key/, '')]
}

/**
 * The keys that controls use while they have the focus. Menus and lists also jump to what is typed. Enter ends the input of a
 * field, which is a habit with sliders, too.
 */
const USED_BY_CONTROLS: readonly (readonly [selector: string, keys: RegExp])[] = [
  ['[role="menu"], [role="listbox"], [role="combobox"]', /^(?!Ctrl\+)/],
  ['a, button, input:not([type="range"]), [role="button"], [role="treeitem"]', /^(Shift\+)?Space$/],
  // In a toolbar, the space bar alone presses a button.
  [':is(a, button, input:not([type="range"]), [role="button"], [role="treeitem"]):not([role="toolbar"] *)', /^(Shift\+)?Enter$/],
  ['input', /^(Enter|F4)$/],
  ['[role="tree"], [role="grid"], [role="tablist"], [role="radio"], [role="slider"], input:not([type="checkbox"])', /^(Shift\+)?(Arrow|Page|Home|End)/],
]

export function isUsedByControl(target: EventTarget | null, press: string): boolean {
  if (isTypingTarget(target)) return true
  return target instanceof Element && USED_BY_CONTROLS.some(([selector, keys]) => keys.test(press) && target.closest(selector) !== null)
}

type Match<Scope extends KeyScope> = {
  readonly name: KeyName<Scope>
  readonly press: string
  readonly repeats: boolean
  readonly passes: boolean
  readonly everywhere: boolean
}

/** The shortcuts of a scope that the press means. Those that pass it on to others come first. */
export function matchKeys<Scope extends KeyScope>(scope: Scope, names: readonly string[]): readonly Match<Scope>[] {
  const matches = keysOf(scope).flatMap(([name, { presses, repeats = false, passes = false, everywhere = false }]) => {
    const press = presses.find((each) => names.includes(each))
    return press ? [{ name, press, repeats, passes, everywhere }] : []
  })
  return matches.toSorted((a, b) => Number(b.passes) - Number(a.passes))
}

/** Whether the press is a shortcut that works everywhere. A field that waits for Enter then takes what was typed, as the shortcut shall. */
export const isMeantEverywhere = (press: KeyPress): boolean => matchKeys('window', pressNames(press)).some(({ everywhere }) => everywhere)
